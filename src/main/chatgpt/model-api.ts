import { RESOURCE } from '#contracts/build-settings';
import type { ChatGPTAuth } from './auth.ts';

interface ModelApiRequest {
  token: string;
  signal: AbortSignal;
  /** JSON, which makes the request a POST. */
  body?: Blob;
}

/** A redirect counts as a refusal: following it would carry the token and the lecture elsewhere. */
export function askModelApi(
  auth: ChatGPTAuth,
  path: '/models' | '/responses',
  { token, signal, body }: ModelApiRequest,
): Promise<Response> {
  return auth.fetch(RESOURCE + path, {
    method: body ? 'POST' : 'GET',
    headers: { Authorization: `Bearer ${token}`, ...(body && { 'Content-Type': 'application/json' }) },
    body,
    signal,
    redirect: 'manual',
  });
}
