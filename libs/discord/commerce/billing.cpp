#include "discord/commerce/billing.h"

#include "base/json/record.h"

namespace discord::commerce {
namespace {

using json::field;

constexpr json::Fields payment_fields{field<&Payment::description>("description"),
                                      field<&Payment::created_at>("created_at"), field<&Payment::currency>("currency"),
                                      field<&Payment::amount>("amount"), field<&Payment::status>("status")};
constexpr json::Fields boost_fields{field<&AppliedBoost::guild_id>("guild_id")};
constexpr json::Fields slot_fields{
    field<&BoostSlot::id>("id"), field<&BoostSlot::premium_guild_subscription>("premium_guild_subscription"),
    field<&BoostSlot::cooldown_ends_at>("cooldown_ends_at"), field<&BoostSlot::canceled>("canceled")};
constexpr json::Fields named_fields{field<&Named::name>("name")};
constexpr json::Fields listing_fields{field<&StoreListing::sku>("sku")};
constexpr json::Fields gift_fields{field<&Gift::sku>("sku"), field<&Gift::subscription_plan>("subscription_plan")};
constexpr json::Fields code_fields{
    field<&GiftCode::store_listing>("store_listing"), field<&GiftCode::subscription_plan>("subscription_plan"),
    field<&GiftCode::expires_at>("expires_at"),       field<&GiftCode::uses>("uses"),
    field<&GiftCode::max_uses>("max_uses"),           field<&GiftCode::redeemed>("redeemed")};

}

const json::Table Payment::table = json::table<payment_fields>;
const json::Table AppliedBoost::table = json::table<boost_fields>;
const json::Table BoostSlot::table = json::table<slot_fields>;
const json::Table Named::table = json::table<named_fields>;
const json::Table StoreListing::table = json::table<listing_fields>;
const json::Table Gift::table = json::table<gift_fields>;
const json::Table GiftCode::table = json::table<code_fields>;

}
