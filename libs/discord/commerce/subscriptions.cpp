#include "discord/commerce/subscriptions.h"

#include "base/json/record.h"

namespace discord::commerce {

constexpr json::Fields subscription_item_fields{
    json::field<&SubscriptionItem::plan_id>("plan_id"),
    json::field<&SubscriptionItem::quantity>("quantity"),
};

constexpr json::Fields subscription_fields{
    json::field<&Subscription::id>("id"),
    json::field<&Subscription::type>("type"),
    json::field<&Subscription::status>("status"),
    json::nullable<&Subscription::current_period_start>("current_period_start"),
    json::nullable<&Subscription::current_period_end>("current_period_end"),
    json::nullable<&Subscription::canceled_at>("canceled_at"),
    json::nullable<&Subscription::created_at>("created_at"),
    json::field<&Subscription::items>("items"),
};

bool read(json::Reader& reader, SubscriptionItem& item) {
  return subscription_item_fields.read(reader, item, "SubscriptionItem");
}

bool read(json::Reader& reader, Subscription& subscription) {
  return subscription_fields.read(reader, subscription, "Subscription");
}

}
