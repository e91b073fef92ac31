// Styles, lists and the theme of the whole document, changed while it is open. What was changed, and how all text looks with it, is an
// attribute of the document: so it is one step to undo, and goes into the next save.

import type { Node } from 'prosemirror-model'
import type { LevelEdit, StyleMerge, StyleUpsert } from '../../../main/docx'
import type { ShownDocument, StyleEdits, StylingAnswer } from '../records/messages'
import { formatOf } from '../records/runs'

type FileStyling = Pick<StylingAnswer, 'styles' | 'docDefaults' | 'headingStyleIds' | 'numbering' | 'themeFonts' | 'themeColors'>

export const NO_STYLE_EDITS: StyleEdits = { styles: [], levels: [] }

/** What the file was opened with, for when all changes are undone. */
export function stylingOf(shown: ShownDocument): FileStyling {
  const { styles, docDefaults, headingStyleIds, numbering, themeFonts, themeColors } = shown
  return {
    styles: new Map(styles),
    docDefaults,
    headingStyleIds: new Map(headingStyleIds),
    numbering: new Map(numbering),
    themeFonts,
    themeColors,
  }
}

/** The maps stay the same ones: many hold them. The lists take care of theirs. */
export function putStyling(shown: ShownDocument, styling: FileStyling): void {
  refill(shown.styles, styling.styles)
  refill(shown.headingStyleIds, styling.headingStyleIds)
  shown.docDefaults = styling.docDefaults
  shown.themeFonts = styling.themeFonts
  shown.themeColors = styling.themeColors
}

/** The properties of runs that name fonts or colours of the theme. */
export function themedFormats(doc: Node): string[] {
  const formats = new Set<string>()
  doc.descendants(node => {
    const { rawRPr, themeRFonts, derivedColor } = formatOf(node.marks)
    if (rawRPr && (themeRFonts || derivedColor)) formats.add(rawRPr)
  })
  return [...formats]
}

/** Changes of one style after another are one, so that typing a size does not grow the list of them. */
export function withStyleChange(edits: StyleEdits, style: Pick<StyleUpsert, 'styleId' | 'name'>, change: StyleMerge): StyleEdits {
  const last = edits.styles.at(-1)
  const isSame = last?.kestroMerge !== undefined && last.styleId === style.styleId
  const before = isSame ? last.kestroMerge! : {}
  const kestroMerge = { rPr: { ...before.rPr, ...change.rPr }, pPr: { ...before.pPr, ...change.pPr } }
  return {
    ...edits,
    styles: [
      ...(isSame ? edits.styles.slice(0, -1) : edits.styles),
      { styleId: style.styleId, name: style.name, type: 'paragraph', kestroMerge },
    ],
  }
}

/** A style of the user's own, which begins as `basedOn`. */
export function withNewStyle(edits: StyleEdits, style: Pick<StyleUpsert, 'styleId' | 'name' | 'basedOn'>, look: StyleMerge): StyleEdits {
  return withStyleChange({ ...edits, styles: [...edits.styles, { ...style, type: 'paragraph' }] }, style, look)
}

/** Changes of one level after another are one, too. */
export function withLevelChange(edits: StyleEdits, change: LevelEdit): StyleEdits {
  const old = edits.levels.find(({ numId, ilvl }) => numId === change.numId && ilvl === change.ilvl)
  return { ...edits, levels: [...edits.levels.filter(level => level !== old), { ...old, ...change }] }
}

function refill<Key, Value>(map: Map<Key, Value>, entries: ReadonlyMap<Key, Value>): void {
  map.clear()
  for (const [key, value] of entries) map.set(key, value)
}
