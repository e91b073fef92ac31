// @vitest-environment happy-dom
import type { Transaction } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { lease } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { runTool } from '../../assistant'
import { suggested } from '../editing/tracking/tracked-changes'
import { answerCommentTool } from './answer-comment'
import { toldText } from './told-text'

test('a comment is answered, and only the one that is meant', async () => {
  const file = await openFile(await lease())
  const editor = {
    ...file.editor,
    // The tool hands over a plain transaction. Passing it through suggested and then dispatching
    // it puts the answer into the same file from which toldText reads below.
    suggest: (tr: Transaction, author: string) => file.run((state, dispatch) => (dispatch?.(suggested(tr, state, { author })), true)),
  }
  const tool = answerCommentTool(editor, { author: 'Assistant', label: '', answer: () => ({}), onOutcome: () => undefined })
  const running = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }
  const say = async (comment: string): Promise<string> =>
    (await runTool([tool], { id: '1', name: tool.name, input: { comment, answer: 'It is the usual rent.' } }, running)).output
  // These words neither equal a comment nor are part of one, so the tool throws, and runTool gives
  // the message back as its output.
  expect(await say('Too low?')).toContain('No comment says "Too low?"')
  // Without the question mark no comment is equal, so the search by part finds "Too high?".
  expect(await say('Too high')).toBe('The answer stands below the comment on clause 1.1')
  // Ana's change is still the sole one listed: the answer itself is no tracked change.
  expect(toldText(file.editor).split('\n').slice(-5)).toEqual([
    'Tracked changes:',
    '- Ana Reis, 2026-03-02, clause 1.1: replaced "900" by "950"',
    '',
    'Comments:',
    '- clause 1.1, on "The rent": Rui: Too high? — Assistant: It is the usual rent.',
  ])
})
