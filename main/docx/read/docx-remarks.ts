// What stands beside the text of a document: its notes, what others have said to it, and what is still to be decided.

import type { CellParagraph, DocBlock, DocRun, ParsedDocx, RevisionRecord, TableModel } from '../model'
import { clauseNumbers, documentText } from './docx-to-text'
import { parseDocx } from './parse-docx'

/** Letters of the words that name a place. */
const MOST_QUOTED = 60

/** The text with marks of its structure, and all of that below it. */
export async function annotatedText(bytes: Uint8Array): Promise<string> {
  const document = await parseDocx(bytes)
  const remarks = [
    section(
      'Notes',
      [...document.footnotes, ...document.endnotes].flatMap(({ text }) => (text.trim() ? text.trim() : [])),
    ),
    section('Tracked changes, which the text has as if they were accepted', changesIn(document)),
    section('Comments', commentsIn(document)),
  ]
  return [documentText(document), ...remarks].filter(Boolean).join('\n\n')
}

function section(title: string, lines: readonly string[]): string {
  return lines.length > 0 ? [`${title}:`, ...lines.map(line => `- ${line}`)].join('\n') : ''
}

/** What has words of its own: a block, or a paragraph of a table. */
type Worded = DocBlock | CellParagraph

/** Each with the change that all of it is part of: its own, or that of its cell, its row or its table. */
function wordedIn({ blocks }: ParsedDocx): [Worded, RevisionRecord?][] {
  const inTable = ({ rows, rowRevisions }: TableModel, ofTable?: RevisionRecord): [Worded, RevisionRecord?][] =>
    rows.flatMap((row, index) =>
      row.flatMap(({ richParas = [], nestedTables = [], cellRevision }) => {
        const revision = cellRevision ?? rowRevisions?.[index] ?? ofTable
        const paragraphs = richParas.map((item): [Worded, RevisionRecord?] => [item, item.blockRevision ?? revision])
        return [...paragraphs, ...nestedTables.flatMap(table => inTable(table, revision))]
      }),
    )
  return blocks.flatMap((block): [Worded, RevisionRecord?][] =>
    'table' in block && block.table ? inTable(block.table, block.blockRevision) : [[block, block.blockRevision]],
  )
}

function commentsIn(document: ParsedDocx): string[] {
  const { comments } = document
  const blocks = wordedIn(document).map(([block]) => block)
  const placeOf = placesIn(document)
  return comments
    .filter(({ parentId }) => parentId === undefined)
    .map(comment => {
      const said = [comment, ...comments.filter(({ parentId }) => parentId === comment.id)]
      const isAbout = ({ commentIds }: DocRun): boolean => commentIds?.includes(comment.id) === true
      const block = blocks.find(one => runsOf(one).some(isAbout))
      const words = block
        ? runsOf(block)
            .filter(isAbout)
            .map(({ text }) => text)
            .join('')
        : ''
      const about = block ? `${placeOf(block)}, on "${shortened(words)}": ` : ''
      return `${about}${said.map(({ author, text }) => `${author}: ${text}`).join(' — ')}${comment.done ? ' (done)' : ''}`
    })
}

/** By its number, or the start of its words. */
function placesIn(document: ParsedDocx): (block: Worded) => string {
  const citations = citationsIn(document)
  return block => {
    const number = citations.get(block)
    const written = runsOf(block).filter(({ noteRef }) => !noteRef)
    const left = written.filter(({ del }) => !del)
    const words = (left.length > 0 ? left : written).map(({ text }) => text).join('')
    if (number === undefined) return `the paragraph "${shortened(words)}"`
    return /^\p{L}{3}/u.test(number) ? number : `clause ${number}`
  }
}

/** "Cláusula 2.ª 1" and "4(a)": a number alone stands in many clauses. */
function citationsIn(document: ParsedDocx): Map<Worded, string> {
  const citations = new Map<Worded, string>()
  let open: { level: number; path: string }[] = []
  for (const [item, number] of clauseNumbers(document)) {
    const level = 'list' in item && item.list ? item.list.ilvl : 0
    open = open.filter(above => above.level < level)
    if (number === '-') continue
    const own = number.replace(/\.$/, '')
    const above = open.at(-1)?.path
    const isWhole = above === undefined || own.startsWith(`${above}.`)
    const path = isWhole ? own : `${above}${own.startsWith('(') ? '' : ' '}${own}`
    citations.set(item, path)
    open.push({ level, path })
  }
  return citations
}

function runsOf(block: Worded): readonly DocRun[] {
  return 'runs' in block ? ((block.runs ?? []) as readonly DocRun[]) : []
}

function shortened(text: string): string {
  const words = text.trim()
  return words.length > MOST_QUOTED ? `${words.slice(0, MOST_QUOTED)}…` : words
}

/** Words of one author that stand together are one change. */
function changesIn(document: ParsedDocx): string[] {
  const placeOf = placesIn(document)
  return wordedIn(document).flatMap(([block, whole]) => {
    const changes: { by: string; kind: 'added' | 'deleted'; text: string }[] = []
    let isOpen = false
    for (const run of runsOf(block)) {
      const own = run.del ?? run.ins
      const info = own ?? whole
      const last = changes.at(-1)
      const kind = (own ? run.del : whole?.kind === 'del') ? 'deleted' : 'added'
      const by = info && [info.author || 'Somebody', info.date?.slice(0, 10)].filter(Boolean).join(', ')
      if (by && isOpen && last?.by === by && last.kind === kind) last.text += run.text
      else if (by && run.text) changes.push({ by, kind, text: run.text })
      isOpen = by !== undefined
    }
    // What was added whole stands in the text as its place says.
    const told = (text: string): string => (whole?.kind === 'ins' ? shortened(text) : text)
    return changes.map(({ by, kind, text }) => `${by}, ${placeOf(block)}: ${kind} "${kind === 'added' ? told(text) : text}"`)
  })
}
