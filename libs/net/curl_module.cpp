#include "net/libcurl.h"

extern "C" [[gnu::visibility("default")]] const net::Libcurl talverno_curl;

const net::Libcurl talverno_curl{
    .global_init = curl_global_init,
    .easy_init = curl_easy_init,
    .easy_cleanup = curl_easy_cleanup,
    .easy_setopt = curl_easy_setopt,
    .easy_getinfo = curl_easy_getinfo,
    .easy_pause = curl_easy_pause,
    .easy_recv = curl_easy_recv,
    .easy_send = curl_easy_send,
    .easy_strerror = curl_easy_strerror,
    .multi_init = curl_multi_init,
    .multi_cleanup = curl_multi_cleanup,
    .multi_setopt = curl_multi_setopt,
    .multi_add_handle = curl_multi_add_handle,
    .multi_remove_handle = curl_multi_remove_handle,
    .multi_socket_action = curl_multi_socket_action,
    .multi_info_read = curl_multi_info_read,
    .slist_append = curl_slist_append,
    .slist_free_all = curl_slist_free_all,
    .mime_init = curl_mime_init,
    .mime_free = curl_mime_free,
    .mime_addpart = curl_mime_addpart,
    .mime_name = curl_mime_name,
    .mime_data = curl_mime_data,
    .mime_filename = curl_mime_filename,
    .mime_type = curl_mime_type,
    .sha1 = SHA1,
};
