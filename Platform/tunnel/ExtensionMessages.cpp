/*
 * Names the fields that orders and reports have in JSON.
 */
#include "Platform/tunnel/ExtensionMessages.h"

#include "Platform/json/JsonFields.h"

JSON_FIELDS(ExtensionOrder, request, profile, question)
JSON_FIELDS(ExtensionReport, state, question, answer)
