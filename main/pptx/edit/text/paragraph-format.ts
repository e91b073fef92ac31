// Bullets, spacing, direction and list levels of paragraphs.

import { EMU_PER_PT } from '../../../office-graphics/geometry'
import { isSymbolFont } from '../../../office-graphics/symbols'
import type { Bullet, ParagraphProperty, TextAlign, TextParagraph } from '../../model'

/** What is left out stays. */
export interface ParagraphFormat {
  align?: TextAlign
  bullet?: Bullet['type']
  bulletChar?: string
  /** Of a bullet that is a number, which usually begins with 1. */
  numType?: string
  startAt?: number
  /** EMU: where a text without a bullet begins. */
  marginEmu?: number
  /** A share of the text's size. */
  bulletSizePct?: number
  bulletColor?: string
  /** EMU, for each list level. */
  bulletHangEmu?: number
  lineSpacingPct?: number
  spaceBeforePt?: number
  spaceAfterPt?: number
  rtl?: boolean
  /** List levels to add. */
  indentDelta?: number
}

/** A quarter of an inch. */
const BULLET_HANG_EMU = 228_600
const MAX_LEVEL = 8
/** A number with its full stop, in sizes of the text. */
const NUMBER_HANG = 1.5
const DEFAULT_SIZE_PT = 18
/** Bullets of fonts for texts differ much in size. */
const BULLET_FONT = 'Arial'
/** What the format allows. */
const LIMITS = { spacingPt: 1584, spacingPct: 13_200, marginEmu: 51_206_400, bulletPct: [25, 400] } as const

/** The same paragraph when the format has nothing to change in it. */
export function withParagraphFormat(old: TextParagraph, format: ParagraphFormat): TextParagraph {
  const paragraph: TextParagraph = { ...old }
  let isChanged = false
  const set = (values: Partial<TextParagraph>, stated: readonly ParagraphProperty[], ...outdated: (keyof TextParagraph)[]): void => {
    for (const name of outdated) delete paragraph[name]
    Object.assign(paragraph, values)
    // One that tells nothing of this states all that it has.
    if (paragraph.pPrExplicit) {
      paragraph.pPrExplicit = { ...paragraph.pPrExplicit, ...Object.fromEntries(stated.map(name => [name, true])) }
    }
    isChanged = true
  }
  const hang = (emu: number): void => {
    const marL = Math.min(LIMITS.marginEmu, emu * ((paragraph.level ?? 0) + 1))
    set({ marL, indent: -Math.min(LIMITS.marginEmu, emu) }, ['marL', 'indent'])
  }

  const level = Math.min(MAX_LEVEL, Math.max(0, (old.level ?? 0) + (format.indentDelta ?? 0)))
  if (level !== (old.level ?? 0)) {
    set({ level }, [])
    // Inherited margins follow by themselves.
    if (old.pPrExplicit?.marL && (old.indent ?? 0) < 0) hang(-old.indent!)
  }
  const {
    bullet,
    marginEmu = 0,
    bulletHangEmu,
    bulletSizePct,
    bulletColor,
    lineSpacingPct,
    spaceBeforePt,
    spaceAfterPt,
    align,
    rtl,
  } = format
  const isHanging = (paragraph.indent ?? 0) < 0
  if (bullet === 'none')
    set({ bullet: { type: 'none' }, marL: Math.min(LIMITS.marginEmu, marginEmu), indent: 0 }, ['bullet', 'marL', 'indent'])
  else if (bullet) {
    set({ bullet: newBullet(bullet, format, old.bullet) }, ['bullet'])
    const needed = bullet === 'number' ? hangOfNumbers(paragraph) : BULLET_HANG_EMU
    const isTooNarrow = bullet === 'number' && -(paragraph.indent ?? 0) < needed
    if (bulletHangEmu !== undefined || !isHanging || isTooNarrow) hang(bulletHangEmu ?? needed)
  } else if (bulletHangEmu !== undefined && (isHanging || hasBullet(paragraph))) hang(bulletHangEmu)
  if (hasBullet(paragraph)) {
    const [least, most] = LIMITS.bulletPct
    if (bulletSizePct !== undefined) {
      set({ bullet: { ...paragraph.bullet!, sizePct: Math.min(most, Math.max(least, bulletSizePct)) } }, ['bullet'])
    }
    if (bulletColor !== undefined) set({ bullet: { ...paragraph.bullet!, color: bulletColor } }, ['bullet'])
  }
  if (lineSpacingPct !== undefined) set({ lineHeight: Math.min(LIMITS.spacingPct, lineSpacingPct) }, ['lnSpc'], 'lineExact')
  if (spaceBeforePt !== undefined) set({ spaceBefore: Math.min(LIMITS.spacingPt, spaceBeforePt) }, ['spcBef'], 'spaceBeforePct')
  if (spaceAfterPt !== undefined) set({ spaceAfter: Math.min(LIMITS.spacingPt, spaceAfterPt) }, ['spcAft'], 'spaceAfterPct')
  if (align) set({ align }, ['align'])
  if (rtl !== undefined) set({ rtl }, [])
  return isChanged ? paragraph : old
}

function hangOfNumbers({ runs }: TextParagraph): number {
  return Math.round((runs[0]?.fontSize ?? DEFAULT_SIZE_PT) * NUMBER_HANG * EMU_PER_PT)
}

function hasBullet({ bullet }: TextParagraph): boolean {
  return bullet !== undefined && bullet.type !== 'none'
}

/** A new bullet looks like the one before. In a font of symbols it would be another character. */
function newBullet(
  type: 'char' | 'number',
  { bulletChar = '•', numType = 'arabicPeriod', startAt = 1 }: ParagraphFormat,
  old: Readonly<Bullet> | undefined,
): Bullet {
  const { color, sizePct, font: oldFont = '' } = old && old.type !== 'none' ? old : {}
  const font = oldFont !== '' && !isSymbolFont(oldFont) ? oldFont : type === 'char' ? BULLET_FONT : undefined
  return {
    ...(type === 'number' ? { type, numType, ...(startAt > 1 && { startAt }) } : { type, char: bulletChar }),
    ...(color !== undefined && { color }),
    ...(sizePct !== undefined && { sizePct }),
    ...(font !== undefined && { font }),
  }
}
