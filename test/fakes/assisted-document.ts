// Small contracts, and what the assistant changes in them, without a screen or a model.

import { Fragment } from 'prosemirror-model'
import { TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { relationshipsXml } from '../../main/office-graphics/package'
import type { OpenedFile } from './docs-file'
import { NAMESPACES, docxBytes } from './docx'
import { runTool } from '../../modules/assistant'
import { suggested } from '../../modules/docs/editing/tracking/tracked-changes'
import type { Outcome } from '../../modules/docs/assistant/outcomes'
import { suggestChangesTool } from '../../modules/docs/assistant/suggest-changes'
import type { ToldDocument } from '../../modules/docs/assistant/told-text'

/**
 * Levels count from 0, while the pattern's placeholders count from 1. Level 1 with "%1.%2"
 * therefore gives "1.1" for its first clause.
 */
export const listLevel = (ilvl: number, text: string, format: string): string =>
  `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`
/**
 * Refers to the list with number 1, which numberedBy defines. Without that part in the package the
 * clause has no numbering to follow. The runs are finished XML.
 */
export const clause = (ilvl: number, runs: string): string =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr></w:pPr>${runs}</w:p>`
/**
 * The text goes into the XML as it is, so it must not contain & or <. Preserving spaces matters
 * for runs such as " is ", which would otherwise lose their ends.
 */
export const textRun = (text: string): string => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
/** A paragraph with tabs between its words. */
export const tabbed = (text: string): string =>
  `<w:p>${text
    .split('\t')
    .map(part => part && textRun(part))
    .join('<w:r><w:tab/></w:r>')}</w:p>`
/**
 * A cell of a Word table must contain at least one paragraph, so the text cannot stand in it
 * directly.
 */
export const cell = (text: string): string => `<w:tc><w:p>${textRun(text)}</w:p></w:tc>`
/**
 * Shared by the deletion and the insertion in the lease, so that 900 and 950 are two halves of one
 * person's change.
 */
export const BY_ANA = 'w:author="Ana Reis" w:date="2026-03-02T10:00:00Z"'

/** The parts of a document whose clauses are numbered by these levels. */
export const numberedBy = (levels: string): Record<string, string> => ({
  'word/numbering.xml': `<w:numbering ${NAMESPACES}><w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  'word/_rels/document.xml.rels': relationshipsXml([{ kind: 'numbering', target: 'numbering.xml' }]),
})

/** "1.", "1.1" and "(a)". */
export const LEVELS = listLevel(0, '%1.', 'decimal') + listLevel(1, '%1.%2', 'decimal') + listLevel(2, '(%3)', 'lowerLetter')

/** Clauses on three levels with a comment, a change and a note, and a table. */
export const lease = (): Promise<Uint8Array> =>
  docxBytes(
    clause(0, textRun('Rent')) +
      clause(
        1,
        `<w:commentRangeStart w:id="4"/>${textRun('The rent')}<w:commentRangeEnd w:id="4"/><w:r><w:commentReference w:id="4"/></w:r>${textRun(' is ')}` +
          `<w:del w:id="1" ${BY_ANA}><w:r><w:delText>900</w:delText></w:r></w:del><w:ins w:id="2" ${BY_ANA}>${textRun('950')}</w:ins>${textRun(' euros')}` +
          '<w:r><w:footnoteReference w:id="1"/></w:r>',
      ) +
      clause(2, textRun('due on the first')) +
      `<w:tbl><w:tblGrid><w:gridCol w:w="100"/><w:gridCol w:w="100"/></w:tblGrid><w:tr>${cell('Year')}${cell('Rise')}</w:tr><w:tr>${cell('2026')}${cell('2 %')}</w:tr></w:tbl>` +
      `<w:p>${textRun('Signed')}</w:p>`,
    {
      ...numberedBy(LEVELS),
      'word/footnotes.xml': `<w:footnotes ${NAMESPACES}><w:footnote w:id="1"><w:p>${textRun('Plus charges')}</w:p></w:footnote></w:footnotes>`,
      'word/comments.xml': `<w:comments ${NAMESPACES}><w:comment w:id="4" w:author="Rui"><w:p>${textRun('Too high?')}</w:p></w:comment></w:comments>`,
      'word/_rels/document.xml.rels': relationshipsXml(
        ['numbering', 'footnotes', 'comments'].map(kind => ({ kind, target: `${kind}.xml` })),
      ),
    },
  )

/** Of the table in the lease. */
export const LAST_ROW = '| 2026 | 2 % |'

/** What begins with these words. */
export function selecting(from: string, letters: number): Command {
  // Without a dispatch nothing is selected, and the command only tells whether the words are
  // there.
  return ({ doc, tr }, dispatch) => {
    // Zero means not found yet. Text is always inside a block, so no letter can begin at 0.
    let place = 0
    // Takes the first text node that has the words. Words divided over two nodes, by a mark for
    // example, are not found. In a document that begins with the paragraph "The rent", the text
    // starts at 1 and "rent" at its offset 4, so the place is 5, and four letters select 5 to 9.
    doc.descendants((node, at) => {
      if (place === 0 && node.text?.includes(from)) place = at + node.text.indexOf(from)
    })
    dispatch?.(tr.setSelection(TextSelection.create(doc, place, place + letters)))
    return place > 0
  }
}

/** What the model hears. */
export async function suggestIn(file: OpenedFile, changes: unknown, given?: ToldDocument): Promise<string> {
  // A list of one call gives a list of one output.
  return (await suggestInTurn(file, [changes], given))[0]!
}

/** Several calls of one answer. */
export async function suggestInTurn(
  file: OpenedFile,
  calls: readonly unknown[],
  given?: ToldDocument,
  onOutcome?: (outcome: Outcome) => void,
): Promise<string[]> {
  // Takes over the file's editor, but says that changes are not being recorded and replaces the
  // way suggestions are made.
  const editor = {
    ...file.editor,
    snapshot: { isRecording: false },
    // Turns the tool's transaction into tracked changes against the file's current state before it
    // is dispatched. The comma makes the command return true whether or not there is a dispatch.
    suggest: (tr: Transaction, author: string) => file.run((state, dispatch) => (dispatch?.(suggested(tr, state, { author })), true)),
  }
  const { schema } = file.state
  // Looks only at the top level of the document, and is undefined where no table is there. The
  // fragment made from it is then empty.
  const table = file.state.doc.children.find(({ type }) => type.name === 'table')
  // A small replacement for reading HTML. Exactly "<table>" gives the document's own table; from
  // anything else only the text directly behind each <p> is taken. "<p>One</p><p>Two</p>" becomes
  // two paragraphs, formatting within them is not understood, and HTML without such a paragraph
  // gives an empty fragment.
  const readHtml = (html: string): Fragment =>
    html === '<table>'
      ? Fragment.from(table)
      : Fragment.from(html.match(/(?<=<p>)[^<]+/g)?.map(words => schema.node('paragraph', null, schema.text(words))))
  // One object for all calls, returned each time the tool asks for the answer. By its identity the
  // calls belong to the same answer, whereas each use of suggestIn makes a new one.
  const answer = {}
  const signature = {
    author: 'Assistant',
    label: '',
    readHtml,
    given: () => given,
    answer: () => answer,
    onSuggested: () => undefined,
    onOutcome,
  }
  // The tool and the run object are made once and serve every call, so whatever the tool remembers
  // lasts from one call to the next.
  const tool = suggestChangesTool(editor, signature)
  const running = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }
  const told: string[] = []
  // The calls run one after another, because each must find the document as the one before has
  // left it. The outputs come back in the order of the calls.
  for (const changes of calls) told.push((await runTool([tool], { id: '1', name: tool.name, input: { changes } }, running)).output)
  return told
}
