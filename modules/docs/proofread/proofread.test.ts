// The proofreader with a played model, while the user writes on.

import type { EditorState, Transaction } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { shownText, testDocument } from '../../../test/fakes/docs-document'
import type { AnswerPiece } from '../../../main/ai/channels'
import { suggested } from '../editing/tracking/tracked-changes'
import { proofread, type Proofreading } from './proofread'
import { readingPlace } from '../editing/reading-place'

const { state: stateOf } = await testDocument()
/** A part of its own. */
const LONG = 'and so on '.repeat(600)

interface Desk {
  readonly state: EditorState
  type(text: string, before: string): void
  found: number
  missed: number
  given: string[]
  run(signal?: AbortSignal): Promise<void>
}

/** `answer` gets each part and says what comes back. */
function desk(text: string, answer: (desk: Desk, part: string) => AnswerPiece[]): Desk {
  let state = stateOf(text, [readingPlace()])
  let take: (id: string, pieces: AnswerPiece[]) => void
  const view = {
    get state() {
      return state
    },
    dispatch: (tr: Transaction) => void (state = state.apply(tr)),
  }
  const api = {
    answerTakePieces: (taker: typeof take) => ((take = taker), () => undefined),
    streamAnswer: async ({ requestId, messages }: { requestId: string; messages: { text: string }[] }) => {
      const part = messages[0]!.text
      self.given.push(
        part
          .replaceAll(/#.*#\n?/g, '')
          .replaceAll(LONG, '…')
          .trim(),
      )
      take(requestId, answer(self, part))
    },
    cancelAnswer: async () => undefined,
  }
  const self: Desk = {
    get state() {
      return state
    },
    type(words, before) {
      let place = 0
      state.doc.descendants((node, at) => {
        if (node.isText && node.text!.includes(before)) place ||= at + node.text!.indexOf(before)
      })
      view.dispatch(state.tr.insertText(words, place))
    },
    found: 0,
    missed: 0,
    given: [],
    run: (signal = new AbortController().signal) =>
      proofread({
        api: api as unknown as Proofreading['api'],
        editor: {
          view: view as unknown as Proofreading['editor']['view'],
          suggest: (tr, author) => view.dispatch(suggested(tr, state, { author })),
        },
        author: 'Assistant',
        onProgress: () => undefined,
        onFound(made, missed) {
          self.found += made
          self.missed += missed
        },
        signal,
      }),
  }
  return self
}

/** Corrects "he have" wherever it stands. */
function corrections(part: string): string {
  const wrong = Array.from(part.matchAll(/^\[(\d+)\].*he have/gm), ([, number]) => Number(number))
  return JSON.stringify(wrong.map(paragraph => ({ paragraph, wrong: 'he have', right: 'he has' })))
}

const textOf = ({ state }: Desk): string => shownText({ doc: state.doc }).replaceAll(LONG, '…')

test('the user writes on: what he changes is left alone, and what is read later is read as it is by then', async () => {
  const reading = desk(`he have\nhe have too\n${LONG}\nLast`, (here, part) => {
    if (here.given.length === 1) {
      here.type('Now ', 'he have too')
      here.type('he have ', 'Last')
    }
    return [{ type: 'delta', text: corrections(part) }, { type: 'done' }]
  })
  await reading.run()
  expect(reading.given).toEqual(['[0] he have\n[1] he have too', '[0] …', '[0] he have Last'])
  expect(textOf(reading)).toBe('he [-have-][+has+]\nNow he have too\n…\nhe [-have-][+has+] Last')
  expect(reading.found).toBe(2)
})

test('after an answer that was cut off the reading goes on at its last correction', async () => {
  const reading = desk('he have\nhe have a\nhe have b', (here, part) => {
    const text = corrections(part)
    return here.given.length === 1
      ? [
          { type: 'delta', text: text.slice(0, text.lastIndexOf('{') + 9) },
          { type: 'done', stopReason: 'max_tokens' },
        ]
      : [{ type: 'delta', text }, { type: 'done' }]
  })
  await reading.run()
  expect(reading.given).toEqual(['[0] he have\n[1] he have a\n[2] he have b', '[0] he has a\n[1] he have b'])
  expect(textOf(reading)).toBe('he [-have-][+has+]\nhe [-have-][+has+] a\nhe [-have-][+has+] b')
})

test('what was found stays when the reading fails or is stopped', async () => {
  const text = `he have\n${LONG}\nhe have`
  const failing = desk(text, (here, part) =>
    here.given.length === 1
      ? [{ type: 'delta', text: corrections(part) }, { type: 'done' }]
      : [{ type: 'error', error: 'HTTP 402', errorCode: 'credits' }],
  )
  await expect(failing.run()).rejects.toThrow('The account with the provider has no credit left.')
  expect([textOf(failing), failing.found]).toEqual(['he [-have-][+has+]\n…\nhe have', 1])

  const stop = new AbortController()
  const stopped = desk(text, (here, part) => {
    if (here.given.length === 2) stop.abort()
    return [{ type: 'delta', text: corrections(part) }, { type: 'done' }]
  })
  await stopped.run(stop.signal)
  expect([textOf(stopped), stopped.given.length]).toEqual(['he [-have-][+has+]\n…\nhe have', 2])
})

test('what cannot be placed is told, and an answer without a list is a failure with the words of the model', async () => {
  const told = JSON.stringify([
    { paragraph: '0', wrong: 'he have', right: 'he has' },
    { paragraph: 0, wrong: 'he have', right: 'he has' },
    { paragraph: 0, wrong: 'she have', right: 'she has' },
  ])
  const reading = desk('he have and he have', () => [{ type: 'delta', text: told }, { type: 'done' }])
  await reading.run()
  expect([textOf(reading), reading.found, reading.missed]).toEqual(['he [-have-][+has+] and he [-have-][+has+]', 2, 1])
  const refusing = desk('he have', () => [{ type: 'delta', text: 'I cannot help with that.' }, { type: 'done' }])
  await expect(refusing.run()).rejects.toThrow('I cannot help with that.')
})
