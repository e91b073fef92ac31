// Links on text.

import { Plugin, type Command, type EditorState } from 'prosemirror-state'
import type { RunLink } from '../../../main/docx'
import { formatOf } from '../records/runs'

export interface LinkPlace {
  from: number
  to: number
  link: RunLink | undefined
}

/** The selected text, or the whole link around the cursor. */
export function linkPlace({ doc, selection }: EditorState): LinkPlace {
  const { from, to, $from, empty } = selection
  const linkOf = (index: number): RunLink | undefined =>
    $from.parent.maybeChild(index)?.marks.find(mark => mark.type.name === 'link')?.attrs.link as RunLink | undefined
  if (!empty) {
    let link: RunLink | undefined
    doc.nodesBetween(from, to, node => {
      link ??= node.marks.find(mark => mark.type.name === 'link')?.attrs.link as RunLink | undefined
    })
    return { from, to, link }
  }
  const index = $from.index()
  const link = linkOf(index) ?? ($from.textOffset === 0 && index > 0 ? linkOf(index - 1) : undefined)
  if (!link) return { from, to, link }
  const start = $from.start()
  let at = start
  let range = { from, to }
  let open: number | undefined
  $from.parent.forEach((node, offset, child) => {
    at = start + offset
    if (linkOf(child)?.href === link.href) {
      open ??= at
      if (at + node.nodeSize >= from && open <= from) range = { from: open, to: at + node.nodeSize }
    } else open = undefined
  })
  return { ...range, link }
}

/** Undefined takes the link away. Without selected text the address itself becomes the text. */
export function setLink(href: string | undefined): Command {
  return (state, dispatch) => {
    const { from, to } = linkPlace(state)
    const { tr, schema } = state
    if (href === undefined) tr.removeMark(from, to, schema.marks.link)
    else {
      const mark = schema.mark('link', { link: { href } })
      if (from === to) tr.insert(from, schema.text(href, [mark]))
      else tr.addMark(from, to, mark)
    }
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

/** What is typed behind a link is no part of it, and does not look like one. */
export function textBehindLinks(): Plugin {
  return new Plugin({
    appendTransaction(_, __, { selection: { $from, empty }, storedMarks, schema, tr }) {
      const { nodeBefore, nodeAfter } = $from
      const isLink = (node: typeof nodeBefore): boolean => node?.marks.some(({ type }) => type.name === 'link') === true
      if (!empty || storedMarks || !isLink(nodeBefore) || isLink(nodeAfter)) return null
      const marks = $from.marks()
      const { color, derivedColor: _derived, underline, styleId, rawRPr: _raw, ...format } = formatOf(marks)
      if (!color && !underline && !styleId) return null
      const others = marks.filter(({ type }) => type.name !== 'format')
      return tr.setStoredMarks(Object.keys(format).length > 0 ? schema.mark('format', { format }).addToSet(others) : others)
    },
  })
}

/** A bare address of a page or a person gets its scheme; nothing for what is neither. */
export function addressOf(text: string): string | undefined {
  const address = text.trim()
  if (/^(?:https?:\/\/|mailto:)\S+$/i.test(address)) return address
  if (/^[^\s@/]+@[^\s@/]+\.[^\s@/]+$/.test(address)) return `mailto:${address}`
  return /^[\p{L}\d-]+(?:\.[\p{L}\d-]+)+(?:[/?#]\S*)?$/u.test(address) ? `https://${address}` : undefined
}
