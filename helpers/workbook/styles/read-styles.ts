// The stylesheet: every cell format and every differential format, resolved to what a cell shows.

import { hexRgb, meanRgb, rgbHex } from '../../../main/office-graphics/colors'
import { PLAIN_STYLE, type BorderEdge, type CellStyle } from '../../../main/xlsx/contract'
import { child, children, flagAttribute, indexOf, isOn, numberOf, valueOf, type Element } from '../package'
import { DEFAULT_SHORT_DATE, builtInFormat } from '../../../main/xlsx/number-format'
import { colorOf, resolveColor, type Palette, type ResolvedColor } from './colors'
import type { Theme } from './theme'

export interface Stylesheet {
  /** By the style index of cells. */
  styles: CellStyle[]
  /**
   * By the position of the `dxf` element in the file, counted from zero, which is also how `dxfId`
   * names them.
   */
  dxfStyles: CellStyle[]
  /**
   * Handed on with the styles, so that the colours of shared texts, borders and tables resolve
   * against the same theme and indexed list as those of cells.
   */
  palette: Palette
  /** The looks of tables that the workbook defines itself, by name, then by the part of the table. */
  tableStyles: ReadonlyMap<string, ReadonlyMap<string, TablePartStyle>>
  /**
   * The name written in the font that the first cell format uses. Left off where that font has
   * none.
   */
  normalFontName?: string
}

/** Cells have no lines inside of them, parts of tables do. */
export interface TablePartStyle extends CellStyle {
  innerHorizontal?: BorderEdge
  innerVertical?: BorderEdge
}

export interface FormatLocale {
  locale: string
  shortDateFormat?: string
}

/** How much of a cell the foreground colour of a pattern covers. Lines and grids come next to these. */
const COVERAGE = new Map(Object.entries({ darkGray: 0.75, mediumGray: 0.5, lightGray: 0.25, gray125: 0.125, gray0625: 0.0625 }))

/**
 * Fonts, fills and borders are resolved once each, and the cell formats then pick from these lists
 * by number. The palette has to come first, because all three take their colours from it.
 */
export function readStylesheet(part: Element | undefined, theme: Theme, locale: FormatLocale): Stylesheet {
  const indexed = children(child(part, 'colors', 'indexedColors'), 'rgbColor').map(({ attributes }) => attributes['rgb'])
  // Without a list of its own the workbook gets no `indexed` key at all, so an empty list is never
  // mistaken for one that replaces the usual colours.
  const palette: Palette = { theme, ...(indexed.length > 0 && { indexed }) }
  const formats = new Map(
    children(child(part, 'numFmts'), 'numFmt').map(({ attributes }) => [attributes['numFmtId'], attributes['formatCode']]),
  )
  const numberFormat = (id: string | undefined): Pick<CellStyle, 'numberFormat'> => {
    // A code from the workbook wins over the built-in one of the same number. A missing number
    // counts as 0, and only the built-in codes depend on the locale and its short date.
    const code = formats.get(id) ?? builtInFormat(indexOf(id) ?? 0, locale.locale, locale.shortDateFormat ?? DEFAULT_SHORT_DATE)
    // An absent `numberFormat` stands for General, so the key is left off instead of written out.
    return code && code !== 'General' ? { numberFormat: code } : {}
  }
  const fontElements = children(child(part, 'fonts'), 'font')
  const fonts = fontElements.map(font => readFont(font, palette))
  const fills = children(child(part, 'fills'), 'fill').map(fill => readFill(fill, palette, false))
  const borders = children(child(part, 'borders'), 'border').map(border => readBorder(border, palette))
  const cellFormats = children(child(part, 'cellXfs'), 'xf')
  // Later spreads win over earlier ones. A missing id becomes -1, where no list has an entry, and
  // spreading undefined adds nothing: a format with a `fontId` of 99 among 10 fonts keeps the font
  // of `PLAIN_STYLE`.
  const styles = cellFormats.map(format => ({
    ...PLAIN_STYLE,
    ...fonts[indexOf(format.attributes['fontId']) ?? -1],
    ...fills[indexOf(format.attributes['fillId']) ?? -1],
    ...borders[indexOf(format.attributes['borderId']) ?? -1],
    ...readAlignment(child(format, 'alignment')),
    ...numberFormat(format.attributes['numFmtId']),
    ...readProtection(child(format, 'protection')),
  }))
  const dxfs = children(child(part, 'dxfs'), 'dxf')
  const dxfStyles = dxfs.map(format => readDxf(format, palette))
  // Goes through the same list as `dxfStyles`, so both share their numbers. The inner lines are
  // added to copies here, and the differential styles for cells stay without them.
  const partStyles = dxfs.map((format, at) => ({
    ...dxfStyles[at]!,
    innerHorizontal: readEdge(child(format, 'border', 'horizontal'), palette),
    innerVertical: readEdge(child(format, 'border', 'vertical'), palette),
  }))
  // The name is taken from the raw element and not from `readFont`, which may put the theme's font
  // in its place.
  const normalFont = indexOf(cellFormats[0]?.attributes['fontId']) ?? 0
  const normalFontName = valueOf(fontElements[normalFont], 'name')
  // An empty list of formats still gives one plain style, so cells without a style find something
  // at index 0.
  return {
    styles: styles.length > 0 ? styles : [PLAIN_STYLE],
    dxfStyles,
    palette,
    tableStyles: readTableStyles(part, partStyles),
    ...(normalFontName && { normalFontName }),
  }
}

/**
 * Unlike cell formats, a differential format holds its parts inside itself, so nothing is looked
 * up by number. What it leaves out shows the values of `PLAIN_STYLE`, not a gap.
 */
function readDxf(format: Element, palette: Palette): CellStyle {
  const code = child(format, 'numFmt')?.attributes['formatCode']
  return {
    ...PLAIN_STYLE,
    ...readFont(child(format, 'font'), palette),
    ...readFill(child(format, 'fill'), palette, true),
    ...readBorder(child(format, 'border'), palette),
    ...readAlignment(child(format, 'alignment')),
    ...(code && code !== 'General' && { numberFormat: code }),
  }
}

/**
 * Table parts name their look by `dxfId`. A part whose number leads nowhere is dropped, and when a
 * style names the same part twice, the later one stays in the map.
 */
function readTableStyles(part: Element | undefined, styles: readonly TablePartStyle[]): Map<string, Map<string, TablePartStyle>> {
  return new Map(
    children(child(part, 'tableStyles'), 'tableStyle').map(style => {
      const looks = children(style, 'tableStyleElement').flatMap(({ attributes }) => {
        const look = styles[indexOf(attributes['dxfId']) ?? -1]
        return look ? [[attributes['type'] ?? '', look] as const] : []
      })
      return [style.attributes['name'] ?? '', new Map(looks)]
    }),
  )
}

/**
 * Without a font no field is set, and what was spread before stays. With one, bold, italic,
 * underline and strikethrough are always set, even to false.
 */
function readFont(font: Element | undefined, palette: Palette): Partial<CellStyle> {
  if (!font) return {}
  const scheme = valueOf(font, 'scheme')
  const fontScheme = scheme === 'major' || scheme === 'minor' ? scheme : undefined
  // A font tied to the theme follows the theme's typeface. The written name counts only without
  // such a tie, or when the theme has no fonts.
  const fontFamily = (fontScheme && palette.theme.fonts?.[fontScheme]) || valueOf(font, 'name')
  const fontSize = numberOf(valueOf(font, 'sz'))
  const color = resolveColor(child(font, 'color'), palette)
  // The mere presence of `u` underlines, unless its value is "none". Values that begin with
  // "double" set `doubleUnderline` next to `underline`, not instead of it.
  return {
    ...(fontFamily && { fontFamily }),
    ...(fontSize !== undefined && fontSize > 0 && { fontSize }),
    bold: isOn(font, 'b'),
    italic: isOn(font, 'i'),
    underline: child(font, 'u') !== undefined && valueOf(font, 'u') !== 'none',
    ...(valueOf(font, 'u')?.startsWith('double') && { doubleUnderline: true }),
    strikethrough: isOn(font, 'strike'),
    ...(color && withSlot('font', color)),
    ...(fontScheme && { fontScheme }),
  }
}

/** In differential formats the colour of a solid fill is the one that lies behind the pattern elsewhere. */
function readFill(fill: Element | undefined, palette: Palette, isDifferential: boolean): Partial<CellStyle> {
  // A cell shows one colour, so a gradient becomes the mean of its stops. Stops whose colour can't
  // be resolved are left out of it. `slice(1)` drops the "#", which `hexRgb` does without.
  const stops = children(child(fill, 'gradientFill'), 'stop').map(stop => hexRgb(colorOf(child(stop, 'color'), palette)?.slice(1)))
  const gradient = meanRgb(stops.filter(stop => stop !== undefined))
  if (gradient) return { fillColor: `#${rgbHex(gradient)}` }
  const pattern = child(fill, 'patternFill')
  if (!pattern) return {}
  // A pattern without a type means solid in a differential format and no fill in a cell format.
  const { patternType = isDifferential ? 'solid' : 'none' } = pattern.attributes
  const front = resolveColor(child(pattern, 'fgColor'), palette)
  const back = resolveColor(child(pattern, 'bgColor'), palette)
  if (patternType === 'none') return {}
  if (patternType === 'solid') {
    const color = isDifferential ? (back ?? front) : front
    return color ? withSlot('fill', color) : {}
  }
  // Patterns without an entry are judged by name: "darkGrid" covers 0.5, "lightGrid" 0.25.
  const share = COVERAGE.get(patternType) ?? (patternType.startsWith('dark') ? 0.5 : 0.25)
  const [over, under] = [hexRgb(front?.color.slice(1)) ?? [0, 0, 0], hexRgb(back?.color.slice(1)) ?? [255, 255, 255]]
  // Mixes each channel by the share covered. Black `lightGray` on white gives 0 × 0.25 + 255 ×
  // 0.75 = 191.25 in all three. A missing foreground counts as black, a missing background as
  // white.
  return { fillColor: `#${rgbHex([0, 1, 2].map(at => over[at]! * share + under[at]! * (1 - share)) as [number, number, number])}` }
}

/**
 * The part gives the keys their names: "font" leads to `fontColor`, `fontColorTheme` and
 * `fontColorTint`. Theme 0 and tint 0 are kept, since only undefined is left out.
 */
function withSlot(part: 'font' | 'fill', { color, theme, tint }: ResolvedColor): Partial<CellStyle> {
  return {
    [`${part}Color`]: color,
    ...(theme !== undefined && { [`${part}ColorTheme`]: theme }),
    ...(tint !== undefined && { [`${part}ColorTint`]: tint }),
  }
}

function readBorder(border: Element | undefined, palette: Palette): Partial<CellStyle> {
  const edge = (name: string, strictName = ''): BorderEdge | undefined =>
    readEdge(child(border, name) ?? child(border, strictName), palette)
  const edges = {
    borderTop: edge('top'),
    borderBottom: edge('bottom'),
    // The strict form of the format calls them by the direction of writing.
    borderLeft: edge('left', 'start'),
    borderRight: edge('right', 'end'),
    borderDiagonal: edge('diagonal'),
  }
  // Edges that weren't found must not appear as undefined keys, which would overwrite what was
  // spread before. The directions of a diagonal are told only where there is a diagonal line.
  return {
    ...Object.fromEntries(Object.entries(edges).filter(([, found]) => found)),
    ...(edges.borderDiagonal && {
      diagonalUp: flagAttribute(border, 'diagonalUp'),
      diagonalDown: flagAttribute(border, 'diagonalDown'),
    }),
  }
}

/**
 * Cells are locked unless the format says otherwise, so only the exception is recorded.
 */
function readProtection(protection: Element | undefined): Partial<CellStyle> {
  return {
    ...(!flagAttribute(protection, 'locked', true) && { unlocked: true }),
    ...(flagAttribute(protection, 'hidden') && { formulaHidden: true }),
  }
}

function readEdge(element: Element | undefined, palette: Palette): BorderEdge | undefined {
  const style = element?.attributes['style']
  // A border element may be there with no style, or with a colour alone. Neither draws a line.
  if (!style || style === 'none') return undefined
  const color = colorOf(child(element, 'color'), palette)
  return { style, ...(color && { color }) }
}

function readAlignment(alignment: Element | undefined): Partial<CellStyle> {
  if (!alignment) return {}
  const { horizontal, vertical, indent, textRotation } = alignment.attributes
  const steps = indexOf(indent)
  // Rotations from 1 to 180 pass, and so does 255. Those between, such as 200, are dropped below,
  // and 0 is left off like an indent of 0.
  const rotation = indexOf(textRotation, 255)
  return {
    // Some programs write out what holds where nothing is said.
    ...(horizontal && horizontal !== 'general' && { horizontalAlignment: horizontal }),
    ...(vertical && { verticalAlignment: vertical }),
    wrapText: flagAttribute(alignment, 'wrapText'),
    ...(flagAttribute(alignment, 'shrinkToFit') && { shrinkToFit: true }),
    ...(steps && { indent: steps }),
    ...(rotation && (rotation <= 180 || rotation === 255) && { textRotation: rotation }),
  }
}
