// Copying and pasting on the canvas: letters while a text is open, else elements, which other decks take too.

import { takeCopiedCharts } from '../../../main/charts/edit'
import type { ElementClipboardItem } from '../../../main/hosts/slides/channels'
import { fileOfDataUrl, htmlWithPictures } from '../../clipboard'
import { isOtherTextField } from '../../editor'
import { clearSelectedCells, selectedCells } from '../text/cell-range'
import { fillCells } from '../editing/filling-cells'
import { insertCopiedChart, insertFilledTable, insertText, placeHere } from '../editing/inserting'
import { insertBeside } from '../editing/inserting-beside'
import { insertPicture } from '../editing/media'
import { finishWork } from '../editing/open-deck'
import { nameOf } from '../deck/nodes'
import { deleteSelected } from '../deck/selected'
import { compare, selectedPart, selectedText, textOf, type TextRange } from '../text/edited-text'
import { copiedParagraphs, pasting } from '../text/pasted-text'
import { endOf, type OpenText } from '../text/text-editing'
import { inserting } from '../text/text-keys'
import type { SlidesDesk } from '../desk/desk'
import { copiedHtml, copiedLines, htmlOf, lettersHtml } from './copied-html'
import { readPasted, type PastedParagraph } from '../text/pasted-html'
import { copyWhenThere } from './late-copy'
import { SLIDES } from './slide-clipboard'

const ELEMENTS = 'application/x-slide-elements'
const TEXT = 'application/x-slide-text'
/** Copies of one thing on one slide lie beside each other. */
const ASIDE_EMU = 180_000

interface CopiedElements {
  items: ElementClipboardItem[]
  /** Missing for what was cut: it comes back to its place. */
  slideId?: string
}

/** Answers what ends it. `field` has the keys of the canvas; what is pasted goes there from wherever the focus is. */
export function listenToClipboard(desk: SlidesDesk, field: HTMLElement): () => void {
  const { api, editor, text } = desk
  /** How often the copy was pasted, by slide. */
  let pastes = { copy: '', counts: new Map<string, number>() }

  const onCopy = (event: ClipboardEvent): void => {
    const { clipboardData, type } = event
    if (event.target !== field) return
    if (text.text) {
      const { paragraphs, range } = text.text
      const hasLetters = compare(range.anchor, range.head) !== 0
      if (!hasLetters && type === 'cut') return
      event.preventDefault()
      if (!hasLetters) return copySelection(clipboardData!, false)
      setLetters(clipboardData!, paragraphs, range)
      if (type === 'cut') text.edit(inserting(''))
      return
    }
    event.preventDefault()
    const range = selectedCells(desk)
    if (range) {
      const part = [{ ...range.table, cells: range.cells }]
      clipboardData!.setData('text/html', htmlOf(part))
      clipboardData!.setData('text/plain', copiedLines(part))
      if (type === 'cut') clearSelectedCells(desk)
      return
    }
    copySelection(clipboardData!, type === 'cut')
  }
  /** Whoever is in another tab before the host has answered pastes the words there, and not what was copied before. */
  const copySelection = (data: DataTransfer, isCut: boolean): void => {
    const nodes = editor.selection.map(({ node }) => node)
    if (nodes.length === 0) return
    data.setData('text/html', htmlOf(nodes))
    data.setData('text/plain', copiedLines(nodes))
    void editor.bring(() => copyElements(isCut))
  }
  /** With a cursor but no letters selected it is the element on another slide, and its text or that of the cell in another text. */
  const copyElements = async (isCut: boolean): Promise<void> => {
    const { shown, selection } = editor
    if (!shown || selection.length === 0) return
    let items: ElementClipboardItem[] = []
    const isCopied = await copyWhenThere(async () => {
      await text.settle()
      const nodes = selection.map(({ node }) => node)
      items = await api.copyElements(shown.id, nodes.map(nameOf))
      if (items.length === 0) return undefined
      const html = await copiedHtml(nodes, items)
      const copied: CopiedElements = { items, ...(!isCut && { slideId: shown.id }) }
      const { paragraphs } = text.text ?? {}
      return data => {
        data.setData(ELEMENTS, JSON.stringify(copied))
        if (paragraphs) return setLetters(data, paragraphs, { anchor: { para: 0, offset: 0 }, head: endOf(paragraphs) })
        data.setData('text/html', html)
        data.setData('text/plain', copiedLines(nodes))
      }
    })
    if (isCut && isCopied && items.length > 0) await deleteSelected(editor, { shown, selection })
  }
  const onPaste = (event: ClipboardEvent): void => {
    const data = event.clipboardData!
    // Slides go to their list.
    if (isOtherTextField(event.target) || document.querySelector('.ui-dialog') || data.getData(SLIDES)) return
    event.preventDefault()
    const [plain, html, copy] = [data.getData('text/plain'), htmlWithPictures(data), data.getData(ELEMENTS)]
    const picture = [...data.files].find(({ type }) => type.startsWith('image/'))
    if (text.focus || selectedCells(desk)) return pasteIntoText(desk, { plain, html, own: data.getData(TEXT) })
    if (editor.snapshot.parts) return void editor.bring(() => pasteOnLayout(desk, html, plain, picture))
    if (!copy) return void editor.bring(() => pasteForeign(desk, html, plain, picture))
    const copied = JSON.parse(copy) as CopiedElements
    const { slideId } = editor.snapshot
    if (slideId === undefined) return
    if (pastes.copy !== copy) pastes = { copy, counts: new Map() }
    const before = pastes.counts.get(slideId) ?? Number(copied.slideId === slideId)
    pastes.counts.set(slideId, before + 1)
    void pasteElements(desk, slideId, copied.items, before * ASIDE_EMU)
  }
  const ending = new AbortController()
  const { signal } = ending
  for (const type of ['copy', 'cut'] as const) document.addEventListener(type, onCopy, { signal, capture: true })
  document.addEventListener('paste', onPaste, { signal })
  return () => ending.abort()
}

export function duplicateSelected(desk: SlidesDesk): Promise<void> {
  const { api, editor } = desk
  const { slideId, selected } = editor.snapshot
  return editor.bring(async () => {
    if (slideId === undefined) return
    await finishWork(desk)
    const names = selected.map(name => editor.slides.nameNow(name, slideId))
    const items = await api.copyElements(slideId, names)
    if (items.length > 0) await pasteElements(desk, slideId, items, ASIDE_EMU)
  })
}

/** The next keys are for what comes. */
function pasteElements({ editor }: SlidesDesk, slide: string, items: ElementClipboardItem[], aside: number): Promise<void> {
  return editor.bring(async () => {
    editor.selectCreated(slide, await editor.edit([{ op: 'pasteElements', target: { slide }, items, dx: aside, dy: aside }]))
  })
}

function setLetters(data: DataTransfer, paragraphs: OpenText['paragraphs'], range: TextRange): void {
  data.setData('text/plain', selectedText(paragraphs, range))
  // Words go into the middle of a sentence, with the blanks around them, which are nothing to HTML.
  const part = selectedPart(paragraphs, range)
  if (part.length > 1) data.setData('text/html', lettersHtml(part))
  data.setData(TEXT, JSON.stringify(copiedParagraphs(paragraphs, range)))
}

/** A range of cells fills those of a table. */
function pasteIntoText(desk: SlidesDesk, { plain, html, own }: Record<'plain' | 'html' | 'own', string>): void {
  const { text } = desk
  const isInCells = text.focus?.cell !== undefined || selectedCells(desk) !== undefined
  const lines = plain.replaceAll(/\r\n?/g, '\n')
  const { paragraphs, tables } = own ? { paragraphs: JSON.parse(own) as PastedParagraph[], tables: [] } : readPasted(html)
  const [table] = tables
  if (isInCells && table && paragraphs.length === 0) {
    void fillCells(
      desk,
      table.rows.map(cells => cells.map(cell => cell.map(textOf).join('\n'))),
    )
  } else if (isInCells && (!text.focus || (html === '' && lines.includes('\t')))) {
    const rows = lines.replace(/\n$/, '').split('\n')
    void fillCells(
      desk,
      rows.map(row => row.split('\t')),
    )
  } else if (paragraphs.length === 0 || tables.length > 0) text.edit(inserting(lines))
  else text.edit(pasting(own ? paragraphs : withBlanksOf(lines, paragraphs)))
}

/** Those at the ends of HTML mostly mean nothing; the plain text tells which do. */
function withBlanksOf(plain: string, paragraphs: readonly PastedParagraph[]): PastedParagraph[] {
  const [before, after] = [/^ */.exec(plain)![0], / *$/.exec(plain)![0]]
  const [first, last] = [paragraphs[0]!, paragraphs.at(-1)!]
  const padded = [...paragraphs]
  padded[0] = { ...first, runs: [{ text: before }, ...first.runs] }
  const end = padded.length === 1 ? padded[0] : last
  padded[padded.length - 1] = { ...end, runs: [...end.runs, { text: after }] }
  return padded
}

/** Layouts take the logo or the words that all their slides show. */
async function pasteOnLayout(desk: SlidesDesk, html: string, plain: string, picture: File | undefined): Promise<void> {
  const { paragraphs, pictures } = readPasted(html)
  const [url] = pictures
  const file = picture ?? (url && fileOfDataUrl(url))
  if (paragraphs.length === 0 && file) return insertPicture(desk, file)
  const words = paragraphs.length > 0 ? paragraphs : plainParagraphs(plain)
  if (words.length > 0) await insertText(desk, words, placeHere(desk))
}

/** What other programs copy. Many add a picture of their tables and texts, which is wanted only where there is nothing else. */
async function pasteForeign(desk: SlidesDesk, html: string, plain: string, picture: File | undefined): Promise<void> {
  const { charts, rest } = takeCopiedCharts(html)
  const content = readPasted(rest)
  const { paragraphs, tables, pictures } = content
  const count = charts.length + tables.length + pictures.length
  if (picture && paragraphs.length === 0 && count === pictures.length && count <= 1) return insertPicture(desk, picture)
  const place = placeHere(desk)
  if (count + Math.min(1, paragraphs.length) > 1) return insertBeside(desk, { ...content, charts }, place)
  for (const chart of charts) await insertCopiedChart(desk, chart, place)
  for (const table of tables) await insertFilledTable(desk, table, place)
  for (const url of pictures) await insertPicture(desk, fileOfDataUrl(url), place)
  if (paragraphs.length > 0) await insertText(desk, paragraphs, place)
  else if (count === 0 && plain !== '') await insertText(desk, plainParagraphs(plain), place)
}

function plainParagraphs(plain: string): PastedParagraph[] {
  const lines = plain === '' ? [] : plain.trimEnd().split(/\r\n?|\n/)
  return lines.map(text => ({ runs: [{ text }] }))
}
