import type { Command, EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { testDocument } from '../../../test/fakes/docs-document'
import { contentOf } from '../records/runs'
import { addComment } from './comments'
import { freedomOf, isAllowed, type Freedom } from './permissions'
import { setTextFormat } from './text-format'
import { settleChanges } from './tracking/settle-changes'

test('a protected document takes what its protection allows, and nothing else', async () => {
  const { schema, state: stateOf } = await testDocument()
  const controls = [{ xml: '<w:sdtPr/>', text: 'name' }]
  const form = schema.node('paragraph', null, contentOf([{ text: 'Name: ' }, { text: 'Ana', controls }, { text: '.' }], schema))
  const base = stateOf('|plain|')
  const state = base.apply(base.tr.insert(base.doc.content.size, form))
  const start = state.doc.child(0).nodeSize + 1
  const type =
    (at: number, to = at): Command =>
    (now, dispatch) => {
      dispatch!(now.tr.insertText('x', at, to))
      return true
    }
  const protect: Command = (now, dispatch) => {
    dispatch!(now.tr.setDocAttribute('settings', { protection: null }))
    return true
  }
  const comments = { stored: [], author: () => ({ author: 'Ana' }) }
  const steps: Record<string, Command> = {
    text: type(2),
    bold: setTextFormat({ bold: true }),
    comment: addComment('why?', comments),
    form: type(start + 7),
    'form and more': type(start + 7, start + 10),
    protection: protect,
    decision: settleChanges(true, true),
  }
  const allowed = (freedom: Freedom): string[] =>
    Object.keys(steps).filter(name => {
      let isTaken = false
      steps[name]!(state as EditorState, tr => (isTaken = isAllowed(tr, freedom, () => false)))
      return isTaken
    })
  expect(allowed('all')).toEqual(Object.keys(steps))
  expect(allowed('tracked')).toEqual(Object.keys(steps).filter(name => name !== 'decision'))
  expect(allowed('comments')).toEqual(['comment', 'protection'])
  expect(allowed('forms')).toEqual(['form', 'protection'])
  expect(allowed('none')).toEqual(['protection'])
  expect([freedomOf({ edit: 'forms', enforced: false }), freedomOf({ edit: 'other', enforced: true })]).toEqual(['all', 'none'])
})
