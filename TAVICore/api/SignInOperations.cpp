#include "TAVICore/api/Endpoints.h"

Task<AuthResponse> APIClient::login(QString email, QString password)
{
    return post<AuthResponse>("/auth/login", LoginRequest{email, password}, {.signsIn = true});
}
