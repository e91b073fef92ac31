// The pieces of answers on their way to who asked for them. The bridge knows one taker, and a page may ask several things at once.

import { aiFailureText, type AiFailure } from '../../page/strings'
import { ToldError } from '../../common'
import type { AssistantApi } from '../../bridge'
import type { AiStreamRequest, AnswerPiece } from '../../main/ai/channels'

type Taker = (pieces: readonly AnswerPiece[]) => void

export type AnsweringApi = Pick<AssistantApi, 'streamAnswer' | 'answerTakePieces'>

const takers = new WeakMap<AnsweringApi, Map<string, Taker>>()
const ends = new WeakMap<AnsweringApi, () => void>()

/** Answers when the last piece was taken. */
export async function streamAnswer(api: AnsweringApi, request: AiStreamRequest, take: Taker): Promise<void> {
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

/** An answer that nobody watches. Fails with a sentence for the user; after a cancellation the text ends anywhere. */
export async function wholeAnswer(api: AnsweringApi, request: AiStreamRequest): Promise<{ text: string; isCutOff: boolean }> {
  let text = ''
  let isCutOff = false
  let failure: AiFailure | undefined
  await streamAnswer(api, request, pieces => {
    for (const piece of pieces) {
      if (piece.type === 'delta') text += piece.text
      else if (piece.type === 'restart') text = ''
      else if (piece.type === 'error') failure = { code: piece.errorCode, text: piece.error }
      else if (piece.type === 'done') isCutOff = piece.stopReason === 'max_tokens'
    }
  })
  if (failure !== undefined) throw new ToldError(aiFailureText(failure))
  return { text, isCutOff }
}
