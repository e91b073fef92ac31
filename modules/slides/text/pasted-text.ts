// Text that goes through the clipboard with its emphasis, lists and links.

import type { EditableParagraph } from '../../../main/hosts/slides/channels'
import type { PastedParagraph } from './pasted-html'
import { formatParagraphs, formatText, inOrder, replaceText, selectedPart, textOf, type TextRange } from './edited-text'
import type { TextEdit } from './text-editing'

/** Only what the text states itself: the rest is that of the place where it comes to stand. */
export function copiedParagraphs(paragraphs: readonly EditableParagraph[], range: TextRange): PastedParagraph[] {
  return selectedPart(paragraphs, range).map(({ runs, bullet, level, pPrExplicit }) => ({
    runs: runs.map(run => ({
      text: run.text,
      ...(run.bold && !run.boldImplicit && { bold: true }),
      ...(run.italic && !run.italicImplicit && { italic: true }),
      ...(run.underline && !run.underlineImplicit && { underline: true }),
      ...(run.strike && { strike: true }),
      ...(run.baseline && { baseline: run.baseline }),
      // Red words are red on purpose. A colour of the theme may not be seen elsewhere.
      ...(run.color && !run.colorInherited && !run.colorFollowsTheme && { color: run.color.slice(0, 7) }),
      ...(run.hyperlink && !run.hyperlink.startsWith('slide:') && { link: { kind: 'url', url: run.hyperlink } as const }),
    })),
    ...(pPrExplicit?.bullet && bullet && bullet.type !== 'none' && { bullet: bullet.type }),
    ...(level && { level }),
  }))
}

/** The first paragraph goes on with the one that has the cursor, unless that is empty. */
export function pasting(pasted: readonly PastedParagraph[]): TextEdit {
  return {
    run: ({ paragraphs, range, look }) => {
      const [from] = inOrder(range)
      const isNewLine = textOf(paragraphs[from.para]!) === ''
      const words = pasted.map(paragraph => textOf(paragraph).replaceAll('\n', '\v')).join('\n')
      const { caret, ...written } = replaceText(paragraphs, range, words, look)
      let text = written.paragraphs
      for (const [index, { runs, ...list }] of pasted.entries()) {
        const para = from.para + index
        let offset = index === 0 ? from.offset : 0
        for (const { text: letters, ...own } of runs) {
          const end = offset + letters.length
          if (Object.keys(own).length > 0) text = formatText(text, { anchor: { para, offset }, head: { para, offset: end } }, own)
          offset = end
        }
        const place = { para, offset: 0 }
        if (index > 0 || isNewLine) text = formatParagraphs(text, { anchor: place, head: place }, () => list)
      }
      return { paragraphs: text, range: { anchor: caret, head: caret } }
    },
  }
}
