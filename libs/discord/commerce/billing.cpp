#include "discord/commerce/billing.h"

#include "discord/model/lenient.h"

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

bool read(json::Reader& reader, Payment& payment) {
  model::take_fields(payment_fields, reader, payment);
  return !reader.failed();
}

bool read(json::Reader& reader, AppliedBoost& boost) {
  model::take_fields(boost_fields, reader, boost);
  return !reader.failed();
}

bool read(json::Reader& reader, BoostSlot& slot) {
  model::take_fields(slot_fields, reader, slot);
  return !reader.failed();
}

bool read(json::Reader& reader, Named& named) {
  model::take_fields(named_fields, reader, named);
  return !reader.failed();
}

bool read(json::Reader& reader, StoreListing& listing) {
  model::take_fields(listing_fields, reader, listing);
  return !reader.failed();
}

bool read(json::Reader& reader, Gift& gift) {
  model::take_fields(gift_fields, reader, gift);
  return !reader.failed();
}

bool read(json::Reader& reader, GiftCode& code) {
  model::take_fields(code_fields, reader, code);
  return !reader.failed();
}

}
