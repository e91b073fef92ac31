// Pictures of a deck as pages show them. In the file they stay as they are.

import { forReading, type ReadonlyBytes } from '../../../common'
import { isEndless, partPictureType, withoutOrientation } from '../../office-graphics/pictures'
import type { PackageArchive, Theme } from '../../pptx/model'
import { parseClrMap, parseTheme, resolveSchemeColor } from '../../pptx/reader'

export interface ShownPicture {
  type: string
  bytes: ReadonlyBytes
}

const SVG = 'image/svg+xml'

/** Icons name the colours of the theme that they follow in their classes, such as "MsftOfcThm_Accent1_Fill_v2". */
const THEMED_RULE = /(\.MsftOfcThm_(\w+?)_(Fill|Stroke)\w*\s*\{)([^}]*)/g
const SLOTS = new Map([
  ['background1', 'bg1'],
  ['text1', 'tx1'],
  ['background2', 'bg2'],
  ['text2', 'tx2'],
  ['hyperlink', 'hlink'],
  ['followedhyperlink', 'folHlink'],
  ...Array.from({ length: 6 }, (_, index) => [`accent${index + 1}`, `accent${index + 1}`] as const),
])

/** Nothing when the part is missing, or no page could show it. `slidePath` is that of the slide, layout or master that shows it. */
export function shownPicture(archive: PackageArchive, path: string, slidePath: string): ShownPicture | undefined {
  const bytes = archive.readBytes(path)
  if (!bytes) return undefined
  const type = partPictureType(path, bytes) ?? 'image/png'
  if (isEndless(forReading(bytes), type)) return undefined
  if (type === 'image/jpeg') return { type, bytes: withoutOrientation(bytes) }
  return { type, bytes: type === SVG ? inColours(bytes, themeOf(archive, slidePath)) : bytes }
}

function inColours(svg: ReadonlyBytes, theme: Theme | undefined): ReadonlyBytes {
  const text = new TextDecoder().decode(svg)
  const coloured = text.replaceAll(THEMED_RULE, (rule, start: string, slot: string, kind: string, declarations: string) => {
    const color = resolveSchemeColor(SLOTS.get(slot.toLowerCase()) ?? '', theme)
    const property = kind.toLowerCase()
    return color ? start + declarations.replaceAll(new RegExp(`(^|[;\\s])${property}\\s*:[^;]*`, 'g'), `$1${property}:${color}`) : rule
  })
  return coloured === text ? svg : new TextEncoder().encode(coloured)
}

function themeOf(archive: PackageArchive, slidePath: string): Theme | undefined {
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slidePath)
  const theme = themePath === undefined ? undefined : archive.derive(themePath, parseTheme)
  const [master, layout, slide] = [masterPath, layoutPath, slidePath].map(path => (path === undefined ? null : archive.readText(path)))
  return theme && { ...theme, clrMap: parseClrMap(master, layout, slide) }
}
