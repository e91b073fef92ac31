// List items that begin with "[ ]" or "[x]" have a box.

import type { MarkdownIt } from 'markdown-it'

const BOX = /^\[([ xX])\](?=\s)/

export function taskLists(markdown: MarkdownIt): void {
  markdown.core.ruler.after('inline', 'task-lists', ({ tokens, Token }) => {
    for (let index = 2; index < tokens.length; index++) {
      const [item, paragraph, inline] = tokens.slice(index - 2, index + 1)
      const text = inline!.children?.[0]
      if (item!.type !== 'list_item_open' || paragraph!.type !== 'paragraph_open' || text?.type !== 'text') continue
      const box = BOX.exec(text.content)
      if (!box) continue
      item!.attrJoin('class', 'task')
      text.content = text.content.slice(box[0].length)
      const input = new Token('html_inline', '', 0)
      input.content = `<input${box[1] === ' ' ? '' : ' checked=""'} disabled="" type="checkbox">`
      inline!.children!.unshift(input)
    }
  })
}
