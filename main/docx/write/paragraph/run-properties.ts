// The `w:rPr` of a run: fresh from the run's fields, or merged into the one that the file had.

import type { CharacterFormat } from '../../model'
import { escapeXmlAttr } from '../../../office-graphics/xml'
import { intAttr, rawAttr, rawBool } from '../../markup/attributes'
import { joinXml, mergeInOrder, splitElement, type XmlChild } from '../../markup/children'
import { element, valued } from '../../markup/element'
import { changeAttributes } from '../revisions/change-attributes'
import { shadingXml, sizeXml } from './paragraph-format'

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

/** What the run's fields say of a kept element, by the element's name. */
type Kept = (name: string) => string | undefined

interface ManagedGroup {
  elements: string[]
  /** The text of the group's elements, or nothing when the run lacks the property. An explicit off is never written. */
  write(run: CharacterFormat, inHyperlink: boolean): string | false | undefined
  /** Whether the kept elements already say what the run says. */
  isKept(kept: Kept, run: CharacterFormat, inHyperlink: boolean): boolean
}

/** The properties that a run's fields govern, in schema order. All others stay as the file has them. */
const RUN_MANAGED_GROUPS: ManagedGroup[] = [
  {
    elements: ['w:rStyle'],
    write: (run, inHyperlink) => styleOf(run, inHyperlink) && valued('w:rStyle', styleOf(run, inHyperlink)!),
    isKept(kept, run, inHyperlink) {
      const style = rawAttr(kept('w:rStyle'), 'w:val')
      const wanted = styleOf(run, inHyperlink)
      return style === (wanted && escapeXmlAttr(wanted)) || (style === 'Hyperlink' && !wanted)
    },
  },
  {
    elements: ['w:rFonts'],
    write: ({ font, fontAscii, fontCs }) => (font || fontAscii || fontCs) && freshRFontsXml(font, fontAscii, fontCs),
    isKept(kept, { font, fontAscii, fontCs, themeRFonts }) {
      const fonts = kept('w:rFonts')
      const ascii = readFont(fonts, 'w:ascii') ?? readFont(fonts, 'w:hAnsi')
      return (
        isSameFont(readFont(fonts, 'w:eastAsia') ?? ascii, font, themeRFonts?.font) &&
        isSameFont(ascii, fontAscii, themeRFonts?.fontAscii) &&
        (!fontCs || readFont(fonts, 'w:cs') === fontCs)
      )
    },
  },
  toggle(['w:b', 'w:bCs'], run => run.bold),
  toggle(['w:i', 'w:iCs'], run => run.italic),
  toggle(['w:strike'], run => run.strike),
]
