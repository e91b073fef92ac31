// The families that a rebuilt document names. Those of a PDF are often missing on the machine that opens the document, while one of the
// same widths is there.

import { fontNameKey } from '../../../common'
import {
  stripTrailingStyleWords,
  type FontKind,
  type FurnitureEntry,
  type IrDocument,
  type IrPage,
  type IrSpan,
  type IrTextBlock,
} from '../layout'

type IsInstalled = (family: string) => boolean

/** Families of the same widths, best first. */
const TIMES = ['Times New Roman', 'Liberation Serif', 'Tinos', 'Nimbus Roman', 'Nimbus Roman No9 L', 'Times', 'FreeSerif', 'DejaVu Serif']
const HELVETICA = [
  'Helvetica',
  'Arial',
  'Liberation Sans',
  'Arimo',
  'Nimbus Sans',
  'Nimbus Sans L',
  'Helvetica Neue',
  'FreeSans',
  'DejaVu Sans',
]
const ARIAL = ['Arial', 'Liberation Sans', 'Arimo', 'Helvetica', 'Nimbus Sans', 'FreeSans']
const HELVETICA_NEUE = ['Helvetica Neue', 'Helvetica', 'Arial', 'Liberation Sans', 'Arimo']
const COURIER = ['Courier New', 'Liberation Mono', 'Cousine', 'Nimbus Mono PS', 'Nimbus Mono L', 'Courier', 'DejaVu Sans Mono']

const OF_KIND: Record<FontKind, readonly string[]> = { serif: TIMES, sans: ARIAL, mono: COURIER }

/** By the names that PDF files use, as `fontNameKey` gives them. */
const CLASSIC_MAP = new Map(
  (
    [
      [
        'timesroman times timesnewroman timesnewromanps timesnewromanpsmt nimbusromno9l nimbusromanno9l nimbusroman liberationserif ' +
          'tinos thorndale cgtimes',
        TIMES,
      ],
      ['helvetica helveticaworld helveticalt helveticaltstd nimbussansl nimbussans', HELVETICA],
      ['arial arialmt liberationsans arimo albany', ARIAL],
      ['helveticaneue helveticaneuelt helveticaneueltstd', HELVETICA_NEUE],
      ['courier couriernew courierstd nimbusmonl nimbusmonol nimbusmono nimbusmonops liberationmono cousine cumberland', COURIER],
    ] as const
  ).flatMap(([names, families]) => names.split(' ').map(name => [name, families] as const)),
)

/** Spacing as tight as this only made up for the face that is replaced. */
const TINY_TRACKING_EMS = 0.01

/** Puts installed families into the text of the pages and into the running lines, where they stand. */
export function applyOutputFontSubstitutions(
  pages: readonly IrPage[],
  furnitureHf: readonly FurnitureEntry[],
  isInstalled: IsInstalled,
  kinds: IrDocument['fontKinds'] = {},
): void {
  const answers = new Map<string, string>()
  const outputFamily = (family: string): string => {
    const answer = answers.get(family) ?? resolveOutputFamily(family, isInstalled, kinds[family])
    answers.set(family, answer)
    return answer
  }
  for (const block of pages.flatMap(textBlocksOf)) {
    for (const span of block.lines.flatMap(line => line.spans)) replaceFamily(span, outputFamily(span.fontFamily))
  }
  for (const line of furnitureHf) line.fontFamily = outputFamily(line.fontFamily)
}

/** A family that nothing stands for is replaced by one of its kind, or every program takes another, with lines of its own. */
export function resolveOutputFamily(family: string, isInstalled: IsInstalled, kind?: FontKind): string {
  // Letters that are drawn one by one have no family, as in papers of the nineties.
  if (family === '') return (kind && OF_KIND[kind].find(isInstalled)) ?? ''
  if (isInstalled(family)) return family
  const plain = stripTrailingStyleWords(family)
  if (plain !== family && isInstalled(plain)) return plain
  const alike = CLASSIC_MAP.get(fontNameKey(family)) ?? CLASSIC_MAP.get(fontNameKey(plain)) ?? (kind && OF_KIND[kind])
  return alike?.find(isInstalled) ?? family
}

function replaceFamily(span: IrSpan, family: string): void {
  if (family === span.fontFamily) return
  span.fontFamily = family
  const { charSpacingPt = 0, fontSize } = span
  if (charSpacingPt > 0 && charSpacingPt <= TINY_TRACKING_EMS * fontSize) delete span.charSpacingPt
}

/** Those in cells and notes too. */
export function textBlocksOf({ blocks, footnotes = [] }: IrPage): IrTextBlock[] {
  const texts = blocks.flatMap(block => {
    if (block.kind === 'table') return block.rows.flat().flatMap(cell => cell.blocks)
    return block.kind === 'text' ? [block] : []
  })
  return [...texts, ...footnotes.flatMap(note => note.blocks)]
}
