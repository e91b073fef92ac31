// Small documents of the docs editor, written and read as text: a paragraph a line, "[+new+]" and "[-old-]" for tracked changes,
// "¶+" and "¶-" at the end of a line whose paragraph itself was inserted or deleted, and "|" where the cursor or the selection is.

import type { Node } from 'prosemirror-model'
import { EditorState, TextSelection, type Command, type Plugin } from 'prosemirror-state'
import { buildBlankDocx, parseDocx, type DocRun } from '../../main/docx'
import type { ShownDocument } from '../../modules/docs/records/messages'
import { shownDocument } from '../../modules/docs/engine/shown-document'
import { documentLook, type DocumentLook } from '../../modules/docs/look/document-look'
import { contentOf } from '../../modules/docs/records/runs'
import { documentSchema, type DocsSchema } from '../../modules/docs/model/schema'

export const CHANGE = { author: 'Ana' }

export interface TestDocument {
  shown: ShownDocument
  look: DocumentLook
  schema: DocsSchema
  state: (text: string, plugins?: Plugin[]) => EditorState
}

export async function testDocument(): Promise<TestDocument> {
  const shown = shownDocument(await parseDocx(await buildBlankDocx()))
  const look = documentLook(shown, () => 1.2)
  const draw = (): HTMLElement => document.createElement('div')
  const schema = documentSchema(look, { block: draw, piece: draw })
  return { shown, look, schema, state: (text, plugins) => stateOf(text, schema, plugins) }
}

/** Runs the commands one after the other. */
export function after(state: EditorState, ...commands: Command[]): EditorState {
  return commands.reduce((now, command) => {
    let next = now
    command(now, tr => (next = next.apply(tr)))
    return next
  }, state)
}

export function shownText({ doc, selection }: Pick<EditorState, 'doc'> & Partial<EditorState>): string {
  const lines: string[] = []
  doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    lines.push(lineOf(node, at + 1, selection ? [selection.from, selection.to] : []))
    return false
  })
  return lines.join('\n')
}

function stateOf(text: string, schema: DocsSchema, plugins: Plugin[] = []): EditorState {
  const places: number[] = []
  let at = 0
  const paragraphs = text.split('\n').map(line => {
    const [, content = '', mark] = /^(.*?)(?:¶([+-]))?$/.exec(line)!
    const runs: DocRun[] = []
    at++
    for (const part of content.split(/(\[[+-].*?[+-]\])/)) {
      const [, kind, changed = part] = /^\[([+-])(.*)[+-]\]$/.exec(part) ?? []
      for (const place of changed.matchAll(/\|/g)) places.push(at + place.index - changed.slice(0, place.index).split('|').length + 1)
      const words = changed.replaceAll('|', '')
      if (words) runs.push({ text: words, ...(kind && { [kind === '+' ? 'ins' : 'del']: CHANGE }) })
      at += words.length
    }
    at++
    const change = mark ? { kind: mark === '+' ? 'ins' : 'del', ...CHANGE } : null
    return schema.node('paragraph', { change }, contentOf(runs, schema))
  })
  const doc = schema.node('doc', null, paragraphs)
  const selection = places.length > 0 ? TextSelection.create(doc, places[0]!, places[1] ?? places[0]) : undefined
  return EditorState.create({ doc, selection, plugins })
}

function lineOf(paragraph: Node, start: number, places: readonly number[]): string {
  let text = ''
  paragraph.forEach((node, offset) => {
    const names = node.marks.map(mark => mark.type.name)
    const content = node.isText ? node.text! : (node.type.spec.leafText?.(node) ?? '?')
    const cuts = places.map(place => place - start - offset).filter(place => place >= 0 && place < content.length)
    const marked = [...new Set(cuts)].toReversed().reduce((shown, cut) => `${shown.slice(0, cut)}|${shown.slice(cut)}`, content)
    text += names.includes('inserted') ? `[+${marked}+]` : names.includes('deleted') ? `[-${marked}-]` : marked
  })
  if (places.includes(start + paragraph.content.size)) text += '|'
  const change = paragraph.attrs.change?.kind as 'ins' | 'del' | undefined
  return text + (change ? `¶${change === 'ins' ? '+' : '-'}` : '')
}
