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

const json::Table SubscriptionItem::table = json::table<subscription_item_fields>;
const json::Table Subscription::table = json::table<subscription_fields>;

}
