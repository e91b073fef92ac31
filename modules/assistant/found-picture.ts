import type { AssistantApi } from '../../bridge'
import { fromBase64 } from '../../main/office-graphics/base64'
import { keptPicture } from '../clipboard'

/** One that a search or a model has named, in a form that documents can hold. */
export async function foundPicture(address: string, api: AssistantApi): Promise<File> {
  const found = await api.fetchFoundImage(address)
  if (!found) throw new Error('There is no picture at this address, or it was not found by a search. Try another one.')
  const kept = await keptPicture(new Blob([fromBase64(found.base64) as Uint8Array<ArrayBuffer>], { type: found.mime }))
  return new File([kept], 'picture', { type: kept.type })
}
