// What other programs get of copied elements: their texts with emphasis and lists, tables, pictures, and the data of charts. Our other
// editors get the charts themselves.

import type { ReadonlyBytes } from '../../../common'
import { copiedChartHtml } from '../../../main/charts/edit'
import { userShapesOf } from '../../../main/charts/parts'
import { fromBase64 } from '../../../main/office-graphics/base64'
import { escapeXmlAttr, escapeXmlText } from '../../../main/office-graphics/xml'
import type { EditableParagraph, ElementClipboardItem } from '../../../main/hosts/slides/channels'
import type { ChartNode, PictureNode, RenderNode, TableNode } from '../../../main/slides/render/channels'
import type { TextLayout, TextLine, TextRun } from '../../../main/slides/render/text/channels'
import { itemNumber } from '../../clipboard'
import { paragraphsOf } from '../deck/nodes'
import { inParagraphs } from '../../../main/slides/painting'

/** The relationship of a chart, also of the newer kinds. */
const CHART = /\/relationships\/chart(?:Ex)?$/

/** What the table of a chart comes from. */
type CopiedPart = Pick<Parameters<typeof copiedChartHtml>[0], 'xml' | 'userShapes'>

/** Of elements, or of a whole slide. */
type CopiedParts = Pick<ElementClipboardItem, 'parts' | 'contentTypes'> & { rels: readonly { type: string; target: string }[] }

/** `items` have the bytes of the pictures, whose addresses lead nowhere outside of the page, and the parts of charts. */
export async function copiedHtml(nodes: readonly RenderNode[], items: readonly CopiedParts[]): Promise<string> {
  return htmlOf(nodes, items, await chartsOf(items))
}

/** Without any charts. */
export function htmlOf(nodes: readonly RenderNode[], items: readonly CopiedParts[] = [], charts: CopiedPart[] = []): string {
  return nodes
    .map(node => {
      if (node.type === 'group') return htmlOf(node.children, items, charts)
      if (node.type === 'table') return tableHtml(node)
      if (node.type === 'chart') return chartHtml(node, charts.shift())
      if (node.type === 'picture') return pictureHtml(node, items)
      return node.type === 'shape' || node.type === 'text' ? textHtml(node.text) : ''
    })
    .join('')
}

/** A paragraph a line, and a row of a table too, with tabs between its cells. */
export function copiedLines(nodes: readonly RenderNode[]): string {
  return nodes
    .flatMap(node => {
      if (node.type === 'group') return copiedLines(node.children)
      if (node.type === 'table') return rowsOf(node).map(cells => cells.map(cell => paragraphsOf(cell).join(' ')).join('\t'))
      return node.type === 'shape' || node.type === 'text' ? paragraphsOf(node) : []
    })
    .join('\n')
}

/** Selected letters, with the lists that their paragraphs belong to. */
export function lettersHtml(paragraphs: readonly EditableParagraph[]): string {
  return inLists(
    paragraphs.map(({ runs, bullet, level }) => ({
      html: runs.map(letterRunHtml).join(''),
      list: bullet && bullet.type !== 'none' ? (bullet.type === 'number' ? 'ol' : 'ul') : undefined,
      level,
    })),
  )
}

interface WrittenParagraph {
  html: string
  /** Missing for a paragraph outside of lists. */
  list: 'ol' | 'ul' | undefined
  level: number | undefined
  /** As it stands there. */
  number?: string | undefined
}

function inLists(paragraphs: readonly WrittenParagraph[]): string {
  let open: string[] = []
  let html = ''
  const turnTo = (lists: string[]): void => {
    const same = lists.findIndex((list, at) => list !== open[at])
    const kept = same < 0 ? lists.length : same
    html +=
      open
        .slice(kept)
        .toReversed()
        .map(list => `</${list}>`)
        .join('') +
      lists
        .slice(kept)
        .map(list => `<${list}>`)
        .join('')
    open = lists
  }
  // Lists of HTML count 1, a, i. Where one number is another, all are part of the text, which documents of ours still count by.
  const areInText = paragraphs.some(
    ({ number, level = 0 }) => number !== undefined && (!itemNumber(number, level) || (level % 3 > 0 && /^\d/.test(number))),
  )
  for (const { html: words, list, level = 0, number } of paragraphs) {
    const isInText = areInText && number !== undefined
    turnTo(list && !isInText ? Array<string>(level + 1).fill(list) : [])
    const told = Object.entries(number === undefined ? {} : (itemNumber(number, level) ?? {})).map(([name, value]) => ` ${name}="${value}"`)
    if (isInText) html += `<p data-list="0 ${level}"><span data-number="">${escapeXmlText(number)}\u00a0</span>${words}</p>`
    else html += list ? `<li${told.join('')}>${words}</li>` : `<p>${words}</p>`
  }
  turnTo([])
  return html
}

function letterRunHtml({ text, bold, italic, underline, strike, hyperlink }: EditableParagraph['runs'][number]): string {
  const words = inTags(escapeXmlText(text).replaceAll(/[\n\v]/g, '<br>'), { bold, italic, underline: underline && !hyperlink, strike })
  return hyperlink && !hyperlink.startsWith('slide:') ? `<a href="${escapeXmlAttr(hyperlink)}">${words}</a>` : words
}

function rowsOf({ cells }: TableNode): TableNode['cells'][] {
  const rows: TableNode['cells'][] = []
  for (const cell of cells) (rows[cell.row] ??= []).push(cell)
  return rows.filter(Boolean)
}

function tableHtml(table: TableNode): string {
  const rows = rowsOf(table).map(cells => {
    const written = cells.map(
      ({ gridSpan = 1, rowSpan = 1, text }) =>
        `<td colspan="${gridSpan}" rowspan="${rowSpan}" style="text-align:${text?.lines[0]?.align ?? 'left'}">${textHtml(text)}</td>`,
    )
    return `<tr>${written.join('')}</tr>`
  })
  return `<table>${rows.join('')}</table>`
}

/** All of the picture, as large as the part that the slide shows makes it. */
function pictureHtml({ dataUrl = '', box, srcRect }: PictureNode, items: readonly CopiedParts[]): string {
  const url = dataUrl.startsWith('data:') ? dataUrl : copiedPicture(decodeURI(dataUrl), items)
  if (!url) return ''
  const { l, r, t, b } = srcRect ?? { l: 0, r: 0, t: 0, b: 0 }
  return `<img src="${escapeXmlAttr(url)}" width="${Math.round(box.w / (1 - l - r))}" height="${Math.round(box.h / (1 - t - b))}">`
}

function copiedPicture(address: string, items: readonly CopiedParts[]): string | undefined {
  for (const { parts = {}, contentTypes = {} } of items) {
    const path = Object.keys(parts).find(one => address.endsWith(`/${one}`))
    const type = path && (contentTypes[path] ?? contentTypes[path.slice(path.lastIndexOf('.') + 1)])
    if (type) return `data:${type};base64,${parts[path]}`
  }
  return undefined
}

/** In the order in which the elements show them. */
function chartsOf(items: readonly CopiedParts[]): Promise<CopiedPart[]> {
  const read = items.flatMap(({ rels, parts = {} }) => {
    const bytesOf = (path: string): ReadonlyBytes | undefined => (parts[path] === undefined ? undefined : fromBase64(parts[path]))
    const charts = rels.filter(({ type }) => CHART.test(type))
    return charts.map(async ({ target }) => ({
      xml: new TextDecoder().decode(bytesOf(target)),
      userShapes: await userShapesOf(target, bytesOf),
    }))
  })
  return Promise.all(read)
}

function chartHtml({ box }: ChartNode, part: CopiedPart = { xml: '' }): string {
  return copiedChartHtml({ ...part, widthPx: Math.round(box.w), heightPx: Math.round(box.h) }) ?? ''
}

function textHtml(text: TextLayout | undefined): string {
  const paragraphs = inParagraphs(text?.lines ?? []).map((lines): WrittenParagraph => {
    const [first] = lines
    const marker = first!.runs.find(({ isBullet }) => isBullet)
    return {
      html: lines.map(lineHtml).join(''),
      list: marker && (marker.isNumber ? 'ol' : 'ul'),
      level: first!.level,
      number: marker?.isNumber && marker.text.trim(),
    }
  })
  // What belongs together comes in pieces.
  return inLists(paragraphs).replaceAll(/<\/([bius])><\1>/g, '')
}

function lineHtml({ runs, trailingSpace, softBreakAfter }: TextLine): string {
  const end = softBreakAfter === undefined ? (trailingSpace ? ' ' : '') : '<br>'
  return runs.map(runHtml).join('') + end
}

function runHtml({ text, isBullet, bold, italic, underline, strike, link }: TextRun): string {
  if (isBullet) return ''
  return inTags(escapeXmlText(text), { bold, italic, underline: underline && !link, strike })
}

interface Emphasis {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
}

function inTags(html: string, { bold, italic, underline, strike }: Emphasis): string {
  const tags = [bold && 'b', italic && 'i', underline && 'u', strike && 's'].filter(tag => typeof tag === 'string')
  return tags.reduce((inner, tag) => `<${tag}>${inner}</${tag}>`, html)
}
