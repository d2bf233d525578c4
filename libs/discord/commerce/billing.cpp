#include "discord/commerce/billing.h"

#include <algorithm>

#include "base/json/record.h"
#include "base/text/characters.h"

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

uint32_t decimals_of(std::string_view currency) {
  constexpr std::string_view WHOLE[] = {"discord_orb", "clp", "isk", "jpy", "krw", "pyg", "ugx", "vnd", "xaf", "xof"};
  return std::ranges::count(WHOLE, text::lower(currency)) ? 0 : 2;
}

const json::Table Payment::table = json::table<payment_fields>;
const json::Table AppliedBoost::table = json::table<boost_fields>;
const json::Table BoostSlot::table = json::table<slot_fields>;
const json::Table Named::table = json::table<named_fields>;
const json::Table StoreListing::table = json::table<listing_fields>;
const json::Table Gift::table = json::table<gift_fields>;
const json::Table GiftCode::table = json::table<code_fields>;

}
