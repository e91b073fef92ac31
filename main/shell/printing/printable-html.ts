// Text from an AI answer becomes a page that can only be read: no scripts, forms or outside resources, in one fixed print style.

import { defaultTreeAdapter as tree, parseFragment, serialize, type DefaultTreeAdapterTypes } from 'parse5'
import type { Printing } from '../../../runtime/types'

type ParentNode = DefaultTreeAdapterTypes.ParentNode
type ChildNode = DefaultTreeAdapterTypes.ChildNode

const MARGIN_INCHES = 0.6

const PRINT_CSP =
  "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'; frame-src 'none'; object-src 'none'; connect-src 'none'"

const PRINT_CSS = `
body { font: 11pt/1.5 'Helvetica Neue', Helvetica, Arial, 'PingFang SC', 'Hiragino Sans GB', 'Microsoft YaHei', 'Noto Sans CJK SC', sans-serif; color: #1a1a1a; margin: 0 }
h1 { font-size: 20pt; line-height: 1.3; margin: 0 0 12pt }
h2 { font-size: 16pt; line-height: 1.3; margin: 16pt 0 8pt }
h3 { font-size: 13pt; line-height: 1.3; margin: 14pt 0 6pt }
h4, h5, h6 { font-size: 11pt; margin: 12pt 0 4pt }
p { margin: 0 0 8pt }
ul, ol { margin: 0 0 8pt; padding-left: 22pt }
li { margin: 0 0 3pt }
table { border-collapse: collapse; width: 100%; margin: 0 0 10pt }
th, td { border: 1pt solid #999; padding: 3pt 6pt; text-align: left; vertical-align: top }
th { background: #f0f0f0 }
pre { font: 9.5pt Consolas, Menlo, monospace; background: #f5f5f5; border: 1pt solid #ddd; padding: 6pt 8pt; margin: 0 0 8pt; white-space: pre-wrap; overflow-wrap: break-word }
blockquote { border-left: 3pt solid #ccc; color: #555; margin: 0 0 8pt; padding-left: 10pt }
`

const DROP_WITH_CONTENT = words('script style iframe frame frameset object embed link meta base form template noscript svg math')

/** Blocks without a style of their own are here because their texts would run together without them. */
const ALLOWED_BODY_TAGS = words(
  'h1 h2 h3 h4 h5 h6 p ul ol li dl dt dd table caption thead tbody tfoot tr th td pre blockquote ' +
    'div section article header footer figure figcaption hr br strong b em i u s del ins sub sup code',
)

/** A whole page, ready for the printer, around a fragment of any origin. */
export function buildPrintableHtml(title: string, bodyHtml: string): string {
  return [
    '<!DOCTYPE html>',
    '<html>',
    '<head>',
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${PRINT_CSP}">`,
    `<title>${textAsHtml(title)}</title>`,
    `<style>${PRINT_CSS}</style>`,
    '</head>',
    `<body>${sanitizePrintableBody(bodyHtml)}</body>`,
    '</html>',
  ].join('\n')
}

export function sanitizePrintableBody(bodyHtml: string): string {
  const fragment = parseFragment(bodyHtml)
  sanitizeChildren(fragment)
  return serialize(fragment)
}

/** An A4 page, upright. */
export function printHtmlToPdf(printing: Printing, page: string): Promise<Uint8Array> {
  return printing.toPdf(page, { margin: MARGIN_INCHES })
}

function textAsHtml(text: string): string {
  const fragment = tree.createDocumentFragment()
  tree.insertText(fragment, text)
  return serialize(fragment)
}

function sanitizeChildren(node: ParentNode): void {
  node.childNodes = node.childNodes.flatMap(keptOf)
  // The serialiser escapes a text by what its parent is, so a parent that was left out must not stay one.
  for (const child of node.childNodes) child.parentNode = node
}

function keptOf(node: ChildNode): ChildNode[] {
  if (tree.isTextNode(node)) return [node]
  if (!tree.isElementNode(node) || DROP_WITH_CONTENT.has(node.tagName.toLowerCase())) return []
  sanitizeChildren(node)
  if (!ALLOWED_BODY_TAGS.has(node.tagName.toLowerCase())) return node.childNodes
  node.attrs = []
  return [node]
}

function words(text: string): ReadonlySet<string> {
  return new Set(text.split(' '))
}
