// The pieces of answers on their way to who asked for them. The bridge knows one taker, and a page may ask several things at once.

import type { AssistantApi } from '../../bridge'
import type { AiStreamRequest, AnswerPiece } from '../../main/ai/channels'

type Taker = (pieces: readonly AnswerPiece[]) => void

const takers = new WeakMap<AssistantApi, Map<string, Taker>>()
const ends = new WeakMap<AssistantApi, () => void>()

/** Answers when the last piece was taken. */
export async function streamAnswer(api: AssistantApi, request: AiStreamRequest, take: Taker): Promise<void> {
  const open = takers.get(api) ?? new Map<string, Taker>()
  takers.set(api, open)
  if (open.size === 0)
    ends.set(
      api,
      api.answerTakePieces((id, pieces) => open.get(id)?.(pieces)),
    )
  open.set(request.requestId, take)
  try {
    await api.streamAnswer(request)
  } finally {
    open.delete(request.requestId)
    if (open.size === 0) ends.get(api)?.()
  }
}

/** The text of an answer that nobody watches. Fails with a sentence for the user; empty after a cancellation. */
export async function wholeAnswer(api: AssistantApi, request: AiStreamRequest): Promise<string> {
  let text = ''
  let failure: string | undefined
  await streamAnswer(api, request, pieces => {
    for (const piece of pieces) {
      if (piece.type === 'delta') text += piece.text
      else if (piece.type === 'restart') text = ''
      else if (piece.type === 'error') failure = piece.error
    }
  })
  if (failure !== undefined) throw new Error(failure)
  return text
}
