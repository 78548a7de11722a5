import { config } from '../app/config';
import { isObject } from '../app/json';
import { ApiClient } from '../app/net/api_client';
import { ApiResponse } from '../app/net/api_response';
import { errorText } from '../app/net/error_text';

interface Message {
  category: string;
  text: string;
  pictures: readonly Blob[];
}

/**
 * `about` names what the message refers to. Throws with the reason if the operator's server rejects
 * it; after a lost connection, it may have arrived. The server may belong to a third party, so it
 * gets neither a token nor the user's identity.
 */
export async function sendFeedback(
  { category, text, pictures }: Message,
  about: Record<string, string>,
) {
  const form = new FormData();
  for (const [name, value] of Object.entries(about)) form.set(name, value);
  form.set('category', category);
  form.set('content', text);
  pictures.forEach((image, i) => void form.append('pictures', image, `${i + 1}.jpg`));
  const request = {
    method: 'POST',
    base: config.feedbackBase,
    path: '',
    body: form,
    omitAuth: true,
  } as const;
  const { status, body } = await ApiClient.shared.send(request);
  const response =
    isObject(body) && 'code' in body ? ApiResponse.fromJson(body, () => undefined) : undefined;
  if (status < 300 && (!response || response.isSuccess)) return;
  throw new Error(`没有发送：${errorText(response?.message || `服务器拒绝了请求（${status}）`)}`);
}
