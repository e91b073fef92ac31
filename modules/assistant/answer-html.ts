// The model's Markdown as HTML that loads and runs nothing: no HTML of its own, no pictures, and links open in the browser.

import DOMPurify from 'dompurify'
import MarkdownIt from 'markdown-it'

const markdown = new MarkdownIt({ linkify: true })
/** The address of a picture could carry the document's words to its server. */
markdown.renderer.rules.image = (tokens, index) => markdown.utils.escapeHtml(tokens[index]!.content)
/** An answer cannot be ticked off, nor can most documents into which it is copied. */
markdown.core.ruler.after('text_join', 'tasks', ({ tokens }) => {
  for (const [index, { type }] of tokens.entries()) {
    const first = type === 'list_item_open' ? tokens[index + 2]?.children?.[0] : undefined
    if (first) first.content = first.content.replace(/^\[([ xX])\](?= )/, (_, sign) => (sign === ' ' ? '☐' : '☑'))
  }
})
markdown.renderer.rules.link_open = (tokens, index, options, _environment, renderer) => {
  const link = tokens[index]!
  // A page has no others to lead to, so these stay words: "clause 5" with an address that the model made up.
  const address = String(link.attrGet('href'))
  // The words of a link need not tell where it leads.
  link.attrs = /^https?:/i.test(address) ? Object.entries({ href: address, target: '_blank', title: address }) : []
  return renderer.renderToken(tokens, index, options)
}

export function answerHtml(text: string): string {
  return DOMPurify.sanitize(markdown.render(text), { ADD_ATTR: ['target'], FORBID_TAGS: ['img', 'style', 'form', 'input'] })
}

/** As it is written into a document: a line ends where it does in the text. */
const writing = new MarkdownIt({ html: true, breaks: true })
const BLOCK = /<(?:p|h[1-6]|div|[uo]l|table|blockquote|section|article|body)\b/i
const BREAK_AT_END = /(<br\s*\/?>)[ \t]*\n(?!\s*\n)/gi

/** Models write Markdown out of habit, also where HTML is asked for, and "<br>" in either. */
export function documentHtml(text: string): string {
  return BLOCK.test(text) ? text : writing.render(text.replaceAll(BREAK_AT_END, '$1'))
}

/** A long line of "_" is there to be signed on, and no rule between two parts. */
for (const { renderer } of [markdown, writing]) {
  renderer.rules.hr = (tokens, index) => {
    const { markup } = tokens[index]!
    return /^_{4,}$/.test(markup) ? `<p>${markup}</p>\n` : '<hr>\n'
  }
}
