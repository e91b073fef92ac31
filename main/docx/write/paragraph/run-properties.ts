// The `w:rPr` of a run: fresh from the run's fields, or merged into the one that the file had.

import type { CharacterFormat } from '../../model'
import {
  element,
  filledElement,
  intAttr,
  joinXml,
  mergeInOrder,
  rawAttr,
  readAttr,
  setAttrs,
  splitElement,
  splitXmlChildren,
} from '../../../office-graphics/markup'
import { rawBool } from '../../markup/on-off'
import { sizeXml, valued } from '../../markup/valued-elements'
import { changeAttributes } from '../../parts/paragraph-mark'
import { shadingXml } from './paragraph-format'

/**
 * The schema wants the children in this sequence. `mergeInOrder` goes by it when fresh elements
 * join kept ones.
 */
export const RPR_CHILD_ORDER = [
  'w:rStyle',
  'w:rFonts',
  'w:b',
  'w:bCs',
  'w:i',
  'w:iCs',
  'w:caps',
  'w:smallCaps',
  'w:strike',
  'w:dstrike',
  'w:outline',
  'w:shadow',
  'w:emboss',
  'w:imprint',
  'w:noProof',
  'w:snapToGrid',
  'w:vanish',
  'w:webHidden',
  'w:color',
  'w:spacing',
  'w:w',
  'w:kern',
  'w:position',
  'w:sz',
  'w:szCs',
  'w:highlight',
  'w:u',
  'w:effect',
  'w:bdr',
  'w:shd',
  'w:fitText',
  'w:vertAlign',
  'w:rtl',
  'w:cs',
  'w:em',
  'w:lang',
  'w:eastAsianLayout',
  'w:specVanish',
  'w:oMath',
  'w:rPrChange',
]

/** The kept element of a name, if there is one. */
type Kept = (name: string) => string | undefined

/**
 * A group is replaced as a whole: once `isKept` says no, all its `elements` are taken out and the
 * output of `write` is all that comes back. An element that `write` can produce must therefore be
 * listed in `elements`.
 */
interface ManagedGroup {
  elements: string[]
  /** The group's elements; nothing when the run lacks the property. An explicit off is never written. */
  write(run: CharacterFormat, inHyperlink: boolean): string | undefined
  /** Whether the kept elements, or their absence, already say what the run says. */
  isKept(kept: Kept, run: CharacterFormat, inHyperlink: boolean): boolean
}

/** The properties that a run's fields govern, in schema order. All others stay as the file has them. */
const RUN_MANAGED_GROUPS: ManagedGroup[] = [
  {
    elements: ['w:rStyle'],
    write: (run, inHyperlink) => valuedIfSet('w:rStyle', styleOf(run, inHyperlink)),
    isKept(kept, run, inHyperlink) {
      const style = readAttr(kept('w:rStyle'), 'w:val')
      const wanted = styleOf(run, inHyperlink)
      // A kept `Hyperlink` style also passes when the run names no style, so it is not stripped
      // for want of a field.
      return style === wanted || (style === 'Hyperlink' && !wanted)
    },
  },
  {
    elements: ['w:rFonts'],
    write: run => (run.font || run.fontAscii || run.fontCs ? freshRFontsXml(run) : undefined),
    isKept(kept, { font, fontAscii, fontCs, themeRFonts }) {
      const fonts = kept('w:rFonts')
      // Missing slots fall back as in `w:ascii="Arial"` alone, which counts as Arial for `font`
      // and `fontAscii` alike. A field that still equals its theme font matches whatever the slots
      // say, which leaves the theme reference in place. An unset `fontCs` is not compared.
      const ascii = readAttr(fonts, 'w:ascii') ?? readAttr(fonts, 'w:hAnsi')
      const eastAsia = readAttr(fonts, 'w:eastAsia') ?? ascii
      return (
        (eastAsia === font || (font !== undefined && font === themeRFonts?.font)) &&
        (ascii === fontAscii || (fontAscii !== undefined && fontAscii === themeRFonts?.fontAscii)) &&
        (!fontCs || readAttr(fonts, 'w:cs') === fontCs)
      )
    },
  },
  toggle('bold', 'w:b', 'w:bCs'),
  toggle('italic', 'w:i', 'w:iCs'),
  toggle('strike', 'w:strike'),
  {
    elements: ['w:color'],
    write: run => valuedIfSet('w:color', run.color),
    // A color equal to `derivedColor` counts as unchanged, so it is not written out as a color of
    // the run itself.
    isKept: (kept, run) =>
      attrUnless(kept('w:color'), 'w:val', 'auto') === run.color || (run.color !== undefined && run.color === run.derivedColor),
  },
  {
    elements: ['w:sz', 'w:szCs'],
    write: run => sizeXml(run.sizeHalfPoints),
    // A size of 0 counts as none. With `w:sz` 24 and `w:szCs` 28, a complex script run of 28
    // matches and both stay; any other size replaces the two together.
    isKept: (kept, run) => (intAttr(kept(isComplexScript(kept, run) ? 'w:szCs' : 'w:sz'), 'w:val') || undefined) === run.sizeHalfPoints,
  },
  {
    elements: ['w:highlight'],
    write: run => valuedIfSet('w:highlight', run.highlight),
    isKept: (kept, run) => attrUnless(kept('w:highlight'), 'w:val', 'none') === run.highlight,
  },
  {
    elements: ['w:u'],
    write: run => (run.underline ? valued('w:u', 'single') : undefined),
    // Only on or off is compared: a kept `double` stays for an underlined run, while a fresh
    // underline is `single`.
    isKept: (kept, run) => (attrUnless(kept('w:u'), 'w:val', 'none') !== undefined) === Boolean(run.underline),
  },
  {
    elements: ['w:shd'],
    write: run => (run.shading ? shadingXml(run.shading) : undefined),
    isKept: (kept, run) => attrUnless(kept('w:shd'), 'w:fill', 'auto')?.replace(/^#/, '') === run.shading,
  },
  {
    elements: ['w:vertAlign'],
    write: run => valuedIfSet('w:vertAlign', run.vertAlign),
    isKept: (kept, run) => attrUnless(kept('w:vertAlign'), 'w:val', 'baseline') === run.vertAlign,
  },
  {
    elements: ['w:rtl'],
    write: run => (run.rtl ? '<w:rtl/>' : undefined),
    isKept: (kept, run) => rawBool(kept('w:rtl')) === Boolean(run.rtl),
  },
  {
    elements: ['w:rPrChange'],
    write: ({ rPrChange, rawRPr }) => rPrChange && formatChangeXml(rPrChange, rawRPr),
    // Presence alone is compared, so a kept change stays as the file had it even where the fields
    // differ.
    isKept: (kept, run) => (kept('w:rPrChange') !== undefined) === (run.rPrChange !== undefined),
  },
]

/** The whole `w:rPr`, or empty text. */
export function mergeRPrModel(run: CharacterFormat, inHyperlink: boolean): string {
  // Without a kept element every group writes, and the results are joined unsorted;
  // `RUN_MANAGED_GROUPS` must therefore stay in schema order.
  const kept = splitElement(run.rawRPr, 'w:rPr')
  if (!kept) {
    return filledElement('w:rPr', RUN_MANAGED_GROUPS.map(group => group.write(run, inHyperlink) ?? '').join(''))
  }
  const keptOf: Kept = name => kept.children.find(child => child.name === name)?.xml
  const rebuilt = RUN_MANAGED_GROUPS.filter(group => !group.isKept(keptOf, run, inHyperlink))
  // With nothing to rebuild, the text goes back exactly as it came.
  if (rebuilt.length === 0) return run.rawRPr!
  const fresh = rebuilt.flatMap(group => {
    // Fonts are merged into the kept element so that its other attributes survive. With neither
    // `font` nor `fontAscii`, `write` decides: a fresh element for `fontCs` alone, otherwise none.
    const fonts = group.elements[0] === 'w:rFonts' && (run.font || run.fontAscii) ? keptOf('w:rFonts') : undefined
    return splitXmlChildren(fonts ? mergeRFontsXml(fonts, run) : (group.write(run, inHyperlink) ?? ''))
  })
  // Removal does not depend on a replacement, and that is how a property is switched off: kept
  // `w:b` and `w:kern` with `bold` unset leave `w:kern` alone.
  const replaced = rebuilt.flatMap(group => group.elements)
  const merged = mergeInOrder(
    kept.children.filter(child => !replaced.includes(child.name)),
    fresh,
    RPR_CHILD_ORDER,
  )
  return merged.length > 0 ? `${kept.startTag}${joinXml(merged)}</w:rPr>` : ''
}

/**
 * Both elements are written, but only the one that applies to the run's script is compared. A
 * Latin bold run with a kept `w:b` alone matches, and no `w:bCs` is added.
 */
function toggle(field: 'bold' | 'italic' | 'strike', latin: string, complex?: string): ManagedGroup {
  const elements = complex ? [latin, complex] : [latin]
  return {
    elements,
    write: run => (run[field] ? elements.map(name => `<${name}/>`).join('') : undefined),
    isKept: (kept, run) => rawBool(kept(complex && isComplexScript(kept, run) ? complex : latin)) === Boolean(run[field]),
  }
}

/**
 * The direction comes from the kept `w:rtl`, not from `run.rtl`, so a new direction alone does not
 * change which element of a pair is compared.
 */
function isComplexScript(kept: Kept, run: CharacterFormat): boolean {
  return run.cs === true || rawBool(kept('w:rtl'))
}

/** A run that the file had with a style of its own keeps it in a link: the style of links has another id in many languages. */
function styleOf(run: CharacterFormat, inHyperlink: boolean): string | undefined {
  // Both a kept `rawRPr` and a style id are needed for that; a new run in a link gets `Hyperlink`
  // even over its own style.
  return inHyperlink && !(run.rawRPr && run.styleId) ? 'Hyperlink' : run.styleId
}

function freshRFontsXml({ font, fontAscii, fontCs }: CharacterFormat): string {
  // With `font` MS Mincho and `fontCs` Arial, the ascii, hAnsi and eastAsia slots get MS Mincho
  // and cs gets Arial.
  const main = fontAscii ?? font ?? fontCs ?? ''
  return element('w:rFonts', { 'w:ascii': main, 'w:eastAsia': font, 'w:hAnsi': main, 'w:cs': fontCs ?? main })
}

/** Sets the fonts that differ from the theme's. A font of one's own takes the place of the slot's theme font. */
function mergeRFontsXml(kept: string, { font, fontAscii, fontCs, themeRFonts }: CharacterFormat): string {
  // The theme attribute has to go, because it would win over the font named beside it.
  const setSlot = (tag: string, slot: string, themeSlot: string, value: string): string =>
    setAttrs(tag, { [slot]: value, [themeSlot]: null })
  const hadEastAsia = rawAttr(kept, 'w:eastAsia') !== undefined || rawAttr(kept, 'w:eastAsiaTheme') !== undefined
  const primary = readAttr(kept, 'w:eastAsia') ?? readAttr(kept, 'w:ascii') ?? readAttr(kept, 'w:hAnsi')
  let tag = kept
  if (fontAscii && fontAscii !== themeRFonts?.fontAscii) {
    tag = setSlot(setSlot(tag, 'w:ascii', 'w:asciiTheme', fontAscii), 'w:hAnsi', 'w:hAnsiTheme', fontAscii)
  }
  // A slot that was absent is not added for a font the element already names: with
  // `w:ascii="Arial"` alone, `font` Arial changes nothing, while SimSun is written.
  if (font && font !== themeRFonts?.font && (hadEastAsia || font !== primary)) tag = setSlot(tag, 'w:eastAsia', 'w:eastAsiaTheme', font)
  return fontCs ? setSlot(tag, 'w:cs', 'w:cstheme', fontCs) : tag
}

/** With all that the run had before, also what no field tells: `rawRPr` is from before the change. */
export function formatChangeXml(change: NonNullable<CharacterFormat['rPrChange']>, rawRPr: string | undefined): string {
  const { charSpacingTwips, charScalePct } = change.old ?? {}
  // No group governs spacing and scale, so they are passed in as if kept; otherwise the merge
  // would lose them. A `rawRPr` takes their place.
  const ungoverned = [valuedIfSet('w:spacing', charSpacingTwips), valuedIfSet('w:w', charScalePct)].join('')
  const old = mergeRPrModel({ ...change.old, rawRPr: rawRPr || filledElement('w:rPr', ungoverned) }, false)
  // The schema requires a `w:rPr` in here, even an empty one.
  return element('w:rPrChange', changeAttributes(change, change.id ?? '0'), old || '<w:rPr/>')
}

/**
 * Zero and empty text count as unset and write nothing.
 */
export function valuedIfSet(name: string, value: string | number | undefined): string | undefined {
  return value ? valued(name, value) : undefined
}

/**
 * Turns an explicit none into undefined, so that a kept `w:highlight` of `none` equals a run
 * without a highlight and is not rebuilt.
 */
export function attrUnless(kept: string | undefined, name: string, none: string): string | undefined {
  const value = readAttr(kept, name)
  return value === none ? undefined : value
}
