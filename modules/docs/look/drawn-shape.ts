// Text boxes, shapes and diagrams.

import type { DiagramDisplay, DocTextbox, DrawingDisplay } from '../../../main/docx'
import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { naturalSize } from '../../../main/office-graphics/pictures'
import { textMargins } from '../../../main/slides/render/geometry'
import { colour, cssText, emuPixels, type Css } from './css'
import { cornerOf, drawnLine, drawnOutline, outlineOf } from './drawn-outline'
import { drawnPicture } from './drawn-picture'
import { drawnParagraph, plainFont } from './drawn-text'
import type { DocumentLook } from './document-look'

/** The highest that browsers know. */
const TOP_LAYER = 2 ** 31 - 1
/** Between a box and the text beside it. */
const DISTANCE = '12px'

/** `align` is that of a box which has its lines to itself. */
export function drawnTextbox(box: DocTextbox, look: DocumentLook, align?: DrawingDisplay['boxAlign']): HTMLElement[] {
  const element = boxElement(box, look, align)
  if (!isBeside(box)) return [element]
  // A float of no width holds the box below the lines that stand above it.
  const lines = document.createElement('div')
  const height = Math.max(0, box.bandTopPx ?? Math.round((box.offsetYEmu ?? 0) / EMU_PER_PX))
  lines.style.cssText = cssText({ float: box.beside?.side ?? 'left', width: '0', height: `${height}px` })
  return [lines, element]
}

function boxElement(box: DocTextbox, look: DocumentLook, align?: DrawingDisplay['boxAlign']): HTMLElement {
  const element = document.createElement('div')
  element.className = 'text-box'
  const isLine = /^line|Connector/.test(box.prst ?? '')
  const outline = isLine ? undefined : outlineOf(box)
  element.style.cssText = cssText(boxCss(box, { isLine, outline, align }))
  if (box.floating && (box.pageRelV || box.pagePinned || box.pageYEmu !== undefined)) element.dataset.anchored = ''
  if (box.fillImageDataUrl) {
    const picture = drawnTiles(box) ?? drawnPicture({ url: box.fillImageDataUrl, widthPx: box.widthPx, heightPx: box.heightPx })
    picture.classList.add('fill')
    // Inside of the lines, which belong to the size of the box.
    picture.style.width = picture.style.height = '100%'
    element.append(picture)
  }
  if (isLine) element.append(drawnLine(box))
  else if (outline) element.append(drawnOutline(box, outline))
  element.append(...drawnParagraphs(box, look))
  return element
}

interface BoxKind {
  isLine: boolean
  outline: ReturnType<typeof outlineOf>
  align: DrawingDisplay['boxAlign']
}

function boxCss(box: DocTextbox, { isLine, outline, align }: BoxKind): Css {
  const line =
    box.borderColor || box.borderWidthPx
      ? `${box.borderWidthPx ?? 1}px ${box.borderDash ?? 'solid'} ${colour(box.borderColor) ?? '#000000'}`
      : undefined
  return {
    width: box.widthPx && `${box.widthPx}px`,
    height: box.heightPx && `${box.heightPx}px`,
    'min-height': box.minHeightPx && `${box.minHeightPx}px`,
    // What does not fit into a box of a fixed size is not seen.
    overflow: box.heightPx && 'clip',
    // Lines that do not fit as a whole go into a column out of sight.
    ...(box.heightPx && !box.vAlign && !hasPicture(box) && { columns: 1, 'column-fill': 'auto', 'column-gap': '100px' }),
    // Parts of its outline may lie outside the box.
    'overflow-clip-margin': outline ? '60px' : '4px',
    // One that reaches over the end of the page stays on it, and its paragraph with it.
    contain: box.floating && box.heightPx !== undefined && 'size',
    padding: paddingOf(box),
    'background-color': outline || isLine ? undefined : colour(box.fill),
    'background-image': !outline && !isLine && box.gradient && gradientCss(box.gradient),
    border: outline || isLine ? undefined : line,
    'border-radius': cornerOf(box),
    color: colour(box.textColor),
    'align-content': box.vAlign === 'center' ? 'center' : box.vAlign === 'bottom' ? 'end' : undefined,
    rotate: box.rotDeg ? `${box.rotDeg}deg` : undefined,
    // The box of a flat line is higher than the line.
    'transform-origin': isLine && box.rotDeg && `50% ${(box.minHeightPx ?? 0) / 2}px`,
    'white-space': box.nowrap && 'pre',
    ...(align && !box.floating && { 'margin-left': 'auto', 'margin-right': align === 'center' && 'auto' }),
    ...placeOf(box),
  }
}

function drawnParagraphs(box: DocTextbox, look: DocumentLook): HTMLElement[] {
  // Space that the paragraphs leave to the program stands between them, not at the edges of the box, nor between items of a list.
  const isTight = (index: number, next: number): boolean => !box.paras[next] || Boolean(box.paras[index]!.list && box.paras[next].list)
  const isClose = (index: number, next: number): boolean => {
    const { styleId = null, list = null, runs: _, ...format } = box.paras[index]!
    return box.paras[next]?.styleId === (styleId ?? undefined) && look.paragraph({ styleId, list, format }).isContextual
  }
  const markers = look.markers(box.paras.flatMap(({ list }) => list ?? [])).values()
  const paragraphs = box.paras.map((paragraph, index) => ({
    ...paragraph,
    ...(paragraph.list && { marker: markers.next().value }),
    ...(isTight(index, index - 1) && paragraph.spaceBeforeAuto && { spaceBeforeAuto: false, spaceBefore: 0 }),
    ...(isTight(index, index + 1) && paragraph.spaceAfterAuto && { spaceAfterAuto: false, spaceAfter: 0 }),
    ...(isClose(index, index - 1) && { spaceBeforeAuto: false, spaceBefore: 0 }),
    ...(isClose(index, index + 1) && { spaceAfterAuto: false, spaceAfter: 0 }),
  }))
  return paragraphs.map(paragraph => drawnParagraph(paragraph, look))
}

/** A picture that is repeated, as large as its file says. */
function drawnTiles({ fillTile, fillImageDataUrl: url = '', tileScale = 1 }: DocTextbox): HTMLElement | undefined {
  const size = fillTile && url.startsWith('data:image/') ? naturalSize(url) : undefined
  if (!size) return undefined
  const tiles = document.createElement('div')
  tiles.style.background = `url("${url}") 0 0 / ${size.width * tileScale}px ${size.height * tileScale}px`
  return tiles
}

export function drawnDiagram(
  { widthPx, heightPx, shapes, floating, offsetXEmu, offsetYEmu }: DiagramDisplay,
  look: DocumentLook,
): HTMLElement {
  const diagram = document.createElement('div')
  diagram.className = 'diagram'
  diagram.style.cssText = cssText({
    ...plainFont(look),
    width: `${widthPx}px`,
    height: `${heightPx}px`,
    ...placeOf({ floating, offsetXEmu, offsetYEmu }),
  })
  for (const shape of shapes) {
    const element = document.createElement('div')
    const box = {
      ...shape,
      widthPx: shape.wPx,
      heightPx: shape.hPx,
      fill: shape.fillHex,
      borderColor: shape.lnHex,
      borderWidthPx: shape.lnWPx,
    }
    const outline = outlineOf(box)
    element.style.cssText = cssText({
      left: `${shape.xPx}px`,
      top: `${shape.yPx}px`,
      width: `${shape.wPx}px`,
      height: `${shape.hPx}px`,
      'background-color': outline ? undefined : colour(shape.fillHex),
      border: !outline && shape.lnHex && `${shape.lnWPx ?? 1}px solid ${colour(shape.lnHex)}`,
      'border-radius': cornerOf(box),
      color: colour(shape.textColorHex),
      'font-size': shape.fontSizePt && `${shape.fontSizePt}pt`,
      rotate: shape.rotDeg && `${shape.rotDeg}deg`,
    })
    if (outline) element.append(drawnOutline(box, outline))
    if (shape.imageDataUrl) element.append(drawnPicture({ url: shape.imageDataUrl, widthPx: shape.wPx, heightPx: shape.hPx }))
    for (const text of shape.texts ?? []) element.append(Object.assign(document.createElement('p'), { textContent: text }))
    diagram.append(element)
  }
  return diagram
}

function hasPicture({ paras }: DocTextbox): boolean {
  return paras.some(({ runs }) => runs.some(({ image }) => image))
}

/** Text flows beside the box, or above and below it. */
export function isBeside({ beside, bandBottomPx }: Pick<DocTextbox, 'beside' | 'bandBottomPx'>): boolean {
  return beside !== undefined || bandBottomPx !== undefined
}

function gradientCss({ angleDeg, stops }: NonNullable<DocTextbox['gradient']>): string {
  return `linear-gradient(${angleDeg}deg, ${stops.map(({ percent, hex }) => `#${hex} ${percent}%`).join(', ')})`
}

type Place = Pick<
  DocTextbox,
  | 'floating'
  | 'offsetXEmu'
  | 'offsetYEmu'
  | 'behind'
  | 'pageRelV'
  | 'pagePinned'
  | 'pageYEmu'
  | 'layer'
  | 'beside'
  | 'bandBottomPx'
  | 'widthPx'
>

/**
 * Floating boxes stand beside the text, from where their paragraph begins. Those that count from the page instead need to know how far
 * down their paragraph is (see layout/page-anchors.ts).
 */
function placeOf(place: Place): Css {
  const { floating, offsetXEmu = 0, offsetYEmu = 0, behind, pageRelV, pagePinned, pageYEmu, layer = 1 } = place
  if (isBeside(place)) return besideCss(place)
  if (!floating) return {}
  const [x, y] = [offsetXEmu, pageYEmu ?? offsetYEmu].map(emuPixels) as [string, string]
  const isOnPage = pageRelV || pageYEmu !== undefined
  const top = pagePinned ? `calc(${y} - var(--page-top) - var(--from-margin))` : isOnPage ? `calc(${y} - var(--from-margin))` : y
  return {
    position: 'absolute',
    'margin-left': pagePinned ? `calc(${x} - var(--page-left))` : x,
    'margin-top': top,
    'z-index': behind ? Math.min(-1, layer - TOP_LAYER) : Math.min(TOP_LAYER, Math.max(1, layer)),
  }
}

function besideCss({ beside, offsetXEmu = 0, widthPx = 0 }: Place): Css {
  const x = emuPixels(offsetXEmu)
  return beside
    ? {
        float: beside.side,
        clear: beside.side,
        'margin-left': beside.side === 'left' ? emuPixels(beside.roomEmu) : DISTANCE,
        'margin-right': beside.side === 'right' ? emuPixels(beside.roomEmu) : DISTANCE,
      }
    : { float: 'left', clear: 'left', 'margin-left': x, 'margin-right': `calc(100% - ${x} - ${widthPx}px)` }
}

/** Text stays inside of the outline. */
function paddingOf(box: DocTextbox): string {
  const { t = 0, r = 0, b = 0, l = 0 } = textMargins(box.prst, box.widthPx ?? 0, box.heightPx ?? 0, box.adjust) ?? {}
  return [(box.insetTopPx ?? 4) + t, (box.insetRightPx ?? 9) + r, (box.insetBottomPx ?? 4) + b, (box.insetLeftPx ?? 9) + l]
    .map(inset => `${Math.round(inset * 10) / 10}px`)
    .join(' ')
}
