// What draws everything that the page shows without editing its inside: pictures, notes' numbers, fields, equations, shapes, charts.

import type { Node } from 'prosemirror-model'
import type { DocTextbox, DrawingDisplay, FieldDisplay, ParagraphFormat, PassthroughBlock, RunImage } from '../../../main/docx'
import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { ommlToMathML } from '../../../main/office-graphics/math'
import type { ShownBlock } from '../records/messages'
import { blockChange } from '../model/block-change'
import type { PictureFields } from '../model/read-document'
import { asksForText, BLANKS, isOffLine, isPageNumber, isUnseen, type PieceFields } from '../records/runs'
import type { Drawings } from '../model/schema'
import { colour, cssText, emuPixels, points } from '../look/css'
import { drawnChart } from '../look/drawn-chart'
import { drawnImage, drawnPicture, placeholder, turnCss, turnOf } from '../look/drawn-picture'
import { drawnDiagram, drawnTextbox, isBeside } from '../look/drawn-shape'
import { drawnPageNumber, drawnParagraph, drawnRun } from '../look/drawn-text'
import type { DocumentLook } from '../look/document-look'
import { loadMathFont } from '../look/shipped-fonts'
import { strings } from '../look/words'
import { markRunningHead } from './running-heads'

/** Between a picture and the text beside it. */
const SIDE_DISTANCE = 12 * EMU_PER_PX

export function createDrawings(look: () => DocumentLook): Drawings {
  return {
    piece: node => drawnPiece(node.attrs.fields as PieceFields, look),
    block: node => {
      const frame =
        node.type.name === 'picture'
          ? drawnPictureBlock(node, look())
          : drawnKeptBlock(node.attrs.block as ShownBlock & PassthroughBlock, look())
      const change = blockChange(node)
      if (change) frame.classList.add(change.kind === 'ins' ? 'inserted' : 'deleted')
      return frame
    },
  }
}

function drawnPiece(fields: PieceFields, look: () => DocumentLook): HTMLElement {
  const { text, image, noteRef, math, ruby, rangeMarkXml, drawing } = fields
  const span = document.createElement('span')
  span.className = 'piece'
  if (drawing) {
    span.classList.add('beside')
    if (drawing.decorative) span.classList.add('rule')
    if (drawing.textboxes?.some(isBeside)) span.dataset.beside = ''
    else if (isOffLine(fields)) span.dataset.floats = ''
    // Printed pages are parsed again, and only inside of an element like this a paragraph may hold others. It has no look of its own.
    const frame = document.createElement('applet')
    frame.append(...besideText(drawing, look()))
    span.append(frame)
  } else if (image) {
    const picture = drawnImage(image)
    picture.style.cssText += cssText(turnCss(turnOf(image)))
    span.append(text, picture)
    span.classList.add('picture')
    if (isOffLine(fields)) {
      span.classList.add('beside')
      span.dataset.floats = ''
      putOverText(picture, image)
    } else putBesideText(span, image)
    if (image.besideLast) {
      const { raisedPx, belowPx } = image.besideLast
      span.classList.add('in-row')
      span.style.cssText += cssText({ '--raised': `${-raisedPx}px`, '--below': `${belowPx}px` })
    }
  } else if (noteRef) {
    span.classList.add('note-mark')
    span.role = 'doc-noteref'
    span.dataset.note = `${noteRef.kind}:${noteRef.id}`
    span.append(noteNumber(text))
  } else if (isPageNumber(text)) return drawnPageNumber(text, fields.instrField)
  else if (math) span.append(...drawnEquations(ommlToMathML(math.omml), text, math.omml.startsWith('<m:oMathPara')))
  else if (ruby) span.append(drawnRuby(text, ruby.rt))
  else if (isUnseen(fields)) span.classList.add('unseen')
  else if (text === '' && rangeMarkXml !== undefined) span.classList.add('own-number')
  else if (text === '\t') {
    span.classList.add('tab')
    span.textContent = text
  } else {
    span.classList.add('field')
    if (asksForText(fields)) span.dataset.asks = ''
    markRunningHead(span, fields)
    // Some programs write nothing into an empty one, others blanks.
    span.textContent = text || BLANKS
  }
  return span
}

/** Floating boxes take no room in the text, all others stand in a line of their own. */
function besideText(drawing: DrawingDisplay, look: DocumentLook): HTMLElement[] {
  const { textboxes = [], boxAlign, chartDisplay, diagramDisplay, decorative } = drawing
  return [
    ...(decorative ? [drawnRule(drawing)] : []),
    ...(chartDisplay ? [drawnChart(chartDisplay, look)] : []),
    ...(diagramDisplay ? [drawnDiagram(diagramDisplay, look)] : []),
    ...(drawing.imageDataUrl || drawing.oleProgId ? [drawnObject(drawing)] : []),
    ...textboxes.flatMap(box => drawnTextbox(box, look, boxAlign)),
  ]
}

/** The picture by which it is shown, or a frame of its size. */
function drawnObject({ imageDataUrl, imageWidthPx, imageHeightPx, imageCrop, oleProgId }: DrawingDisplay): HTMLElement {
  return imageDataUrl
    ? drawnPicture({ url: imageDataUrl, widthPx: imageWidthPx, heightPx: imageHeightPx, crop: imageCrop })
    : placeholder(oleProgId ?? strings().picture, imageWidthPx, imageHeightPx)
}

/** The layout shows another one where notes were added or removed before it. */
function noteNumber(text: string): HTMLElement {
  const number = document.createElement('span')
  number.textContent = text
  return number
}

function drawnPictureBlock({ attrs }: Node, look: DocumentLook): HTMLElement {
  const { url, widthPx, heightPx } = attrs
  const fields = attrs.fields as Partial<PictureFields>
  const place: PicturePlace = {
    wrap: fields.imageWrap,
    offsetXEmu: fields.imageOffsetXEmu,
    offsetYEmu: fields.imageOffsetYEmu,
    fromMargins: fields.imageFromMargins,
    wrapDistTopEmu: fields.imageWrapDistTopEmu,
    wrapDistBottomEmu: fields.imageWrapDistBottomEmu,
    wrapDistLeftEmu: fields.imageWrapDistLeftEmu,
    wrapDistRightEmu: fields.imageWrapDistRightEmu,
  }
  const frame = document.createElement('div')
  frame.className = 'picture-block'
  const picture = drawnPicture({ url, widthPx, heightPx, crop: fields.imageCrop, description: fields.description ?? strings().picture })
  picture.style.cssText += cssText({
    ...turnCss({ rotDeg: fields.imageRotDeg ?? 0, flipH: fields.imageFlipH ?? false, flipV: fields.imageFlipV ?? false }),
    border: fields.imageBorder && `${fields.imageBorder.widthPt}pt solid ${colour(fields.imageBorder.color) ?? '#000000'}`,
  })
  const align = fields.imageAlign ?? fields.format?.align
  if (!place.wrap) standAsParagraph(frame, { ...fields.strayFormat, ...fields.format }, fields.strayStyleId, look)
  // Who moves a picture to the left takes the paragraph's own alignment away.
  if (align || fields.strayFormat?.align) frame.style.textAlign = align ?? ''
  if (place.wrap === 'topBottom') putBesideText(frame, place)
  else if (place.wrap) {
    // The picture's paragraph has a line of its own.
    const { lineRule, lineRawTwips } = fields.strayFormat ?? {}
    frame.style.cssText = look.text(look.styleText(null))
    if (lineRule === 'exact' && lineRawTwips) frame.style.lineHeight = `${lineRawTwips / 20}pt`
    if (isOverText(place.wrap)) putOverText(picture, place)
    else putBesideText(picture, { ...place, widthPx })
  }
  frame.append(picture)
  return frame
}

/** The picture is all that the paragraph's first line holds. */
function standAsParagraph(frame: HTMLElement, format: ParagraphFormat, styleId: string | undefined, look: DocumentLook): void {
  const { marginLeft, marginRight, textAlign, textIndent, direction } = drawnParagraph({ ...format, runs: [], styleId }, look).style
  Object.assign(frame.style, { marginLeft, marginRight, textAlign, textIndent, direction })
}

type PicturePlace = Pick<
  RunImage,
  'wrap' | 'offsetXEmu' | 'offsetYEmu' | 'fromMargins' | 'wrapDistTopEmu' | 'wrapDistBottomEmu' | 'wrapDistLeftEmu' | 'wrapDistRightEmu'
>

function isOverText(wrap: RunImage['wrap']): boolean {
  return wrap === 'front' || wrap === 'behind'
}

/** The picture takes no room, and counts from the corner of its paragraph, or from its page (see layout/page-anchors.ts). */
function putOverText(picture: HTMLElement, { wrap, offsetXEmu = 0, offsetYEmu = 0, fromMargins = {} }: PicturePlace): void {
  const [x, y] = [fromMargins.xEmu ?? offsetXEmu, fromMargins.yEmu ?? offsetYEmu].map(emuPixels)
  const isOnPage = fromMargins.yEmu !== undefined
  if (isOnPage) picture.dataset.anchored = ''
  picture.style.cssText += cssText({
    position: 'absolute',
    top: 0,
    left: 0,
    translate: `${x} ${isOnPage ? `calc(${y} - var(--from-margin, 0px))` : y}`,
    'z-index': wrap === 'behind' ? -1 : 1,
  })
}

/** Text flows beside a picture on one side, or goes on below it. */
function putBesideText(frame: HTMLElement, place: PicturePlace & { widthPx?: number }): void {
  const { wrap, widthPx, offsetXEmu = 0, offsetYEmu = 0, fromMargins = {}, ...distances } = place
  if (!wrap || isOverText(wrap)) return
  const x = fromMargins.xEmu ?? offsetXEmu
  if (wrap === 'topBottom') {
    frame.style.cssText += cssText({ display: 'block', 'line-height': '0', 'margin-left': x !== 0 && emuPixels(x) })
    return
  }
  const { wrapDistTopEmu = 0, wrapDistBottomEmu = 0, wrapDistLeftEmu = SIDE_DISTANCE, wrapDistRightEmu = SIDE_DISTANCE } = distances
  const side = wrap.endsWith('-left') ? 'left' : 'right'
  const isOnPage = fromMargins.yEmu !== undefined
  if (isOnPage) frame.dataset.belowMargin = String(fromMargins.yEmu! / EMU_PER_PX)
  const above = isOnPage ? 0 : Math.max(0, offsetYEmu)
  frame.style.cssText += cssText({
    float: side,
    margin: [above + wrapDistTopEmu, wrapDistRightEmu, wrapDistBottomEmu, wrapDistLeftEmu].map(emuPixels).join(' '),
    // See layout/page-anchors.ts.
    'margin-top': isOnPage && `calc(var(--down, 0px) + ${emuPixels(wrapDistTopEmu)})`,
    // One that stands in the midst of the line has text on its one side only, but stays there.
    [`margin-${side}`]: x <= 0 ? '0' : side === 'left' ? emuPixels(x) : widthPx ? `max(0px, 100% - ${emuPixels(x)} - ${widthPx}px)` : '0',
    // The lines above it are as long as others.
    'shape-outside': above > 0 && `inset(${emuPixels(above)} 0 0)`,
  })
}

function drawnKeptBlock(block: ShownBlock & PassthroughBlock, look: DocumentLook): HTMLElement {
  const frame = document.createElement('div')
  frame.className = 'kept'
  if (block.invisibleMarker) return frame
  const { fieldDisplay, textboxes, chartDisplay, diagramDisplay, imageDataUrl, previewText } = block
  if (block.label === 'Section break paragraph') frame.classList.add('section-end')
  else if (fieldDisplay) drawField(frame, fieldDisplay, block.styleId, look)
  else if (chartDisplay) frame.append(drawnChart(chartDisplay, look))
  else if (diagramDisplay) frame.append(drawnDiagram(diagramDisplay, look))
  else if (block.decorative && !textboxes) {
    const line = drawnParagraph({ ...block.strayFormat, runs: [], styleId: block.strayStyleId }, look)
    line.classList.add('rule')
    line.replaceChildren(drawnRule(block))
    frame.append(line)
  } else if (imageDataUrl || block.brokenImage || block.oleProgId || (block.imageWidthPx && !textboxes)) {
    frame.append(drawnObject(block))
  } else if (!textboxes) {
    frame.append(drawnParagraph({ runs: previewText ? [{ text: previewText }] : [], styleId: block.styleId }, look))
  }
  if (textboxes) frame.append(...textboxes.flatMap(box => drawnTextbox(box, look, block.boxAlign)))
  const hasOwnLines = textboxes?.length === 1 && Boolean(block.drawing?.wrap) && standsAlone(textboxes[0]!)
  if (hasOwnLines) frame.style.paddingTop = emuPixels(Math.max(0, textboxes[0]!.offsetYEmu ?? 0))
  // The paragraph that the boxes are anchored to has a line of its own, also without words.
  const isAnchor = hasOwnLines || block.drawing?.wrap === 'topBottom' || (textboxes?.every(box => box.floating) ?? false)
  if (isAnchor) {
    const line = drawnParagraph({ ...block.strayFormat, runs: [], styleId: block.strayStyleId }, look)
    // An empty line has room beside any box.
    if (textboxes?.some(box => box.bandBottomPx !== undefined && !box.bandTopPx)) line.style.clear = 'both'
    frame.append(line)
  }
  return frame
}

/** Whether the box is as wide as the text, which has no room beside it, and stands where its paragraph begins. */
function standsAlone(box: DocTextbox): boolean {
  return !box.floating && !isBeside(box) && !box.pageRelV
}

function drawField(frame: HTMLElement, field: FieldDisplay, styleId: string | undefined, look: DocumentLook): void {
  if (field.kind === 'pageBreak') {
    frame.classList.add('page-end')
    return
  }
  const { num, left, right, indentLeft, wordsAt, szHalfPoints } = field
  const size = szHalfPoints ? { sizeHalfPoints: szHalfPoints } : {}
  const place = look.paragraph({ styleId: styleId ?? null, list: null, format: indentLeft ? { indentLeft } : {} })
  const start = place.indentLeft + place.firstLine
  // The line's parts stand side by side, up to the last tab stop: what a line of text has at its ends is not for them.
  const line = drawnParagraph({ runs: [], styleId, indentLeft: start, indentFirstLine: 0, indentRight: 0 }, look)
  const number = drawnRun({ text: num ?? '', ...size }, look)
  if (num) number.className = 'toc-number'
  const stops = [place.indentLeft, ...place.tabStops.filter(({ val }) => val === 'left').map(({ pos }) => pos)]
  const column = (wordsAt ?? stops.find(at => at > start) ?? start) - start
  if (num && column > 0) number.style.minWidth = points(column)
  line.classList.add('toc-line')
  line.replaceChildren(
    number,
    drawnRun({ text: left, ...size }, look),
    Object.assign(document.createElement('span'), { className: 'leader' }),
    drawnRun({ text: right, ...size }, look),
  )
  frame.append(line)
}

/** In the middle of a line, which is as high as others. An element for rules could not stand in a paragraph that is parsed again for print. */
function drawnRule({ ruleColorHex, ruleThicknessPx = 1, ruleWidthPx }: DrawingDisplay): HTMLElement {
  const rule = document.createElement('span')
  rule.role = 'separator'
  rule.style.cssText = cssText({
    'border-top': `${ruleThicknessPx}px solid ${colour(ruleColorHex) ?? '#a0a0a0'}`,
    width: ruleWidthPx && `${ruleWidthPx}px`,
  })
  return rule
}

/** Their text, where they cannot be drawn. */
function drawnEquations(mathml: string | undefined, text: string, haveOwnLines: boolean): (Element | string)[] {
  if (!mathml) return [text]
  void loadMathFont()
  const equations = [...new DOMParser().parseFromString(mathml, 'text/html').querySelectorAll('math')]
  for (const equation of equations) equation.setAttribute('display', haveOwnLines ? 'block' : 'inline')
  return equations.length > 0 ? equations.map(equation => document.importNode(equation, true)) : [text]
}

function drawnRuby(text: string, above: string): HTMLElement {
  const ruby = document.createElement('ruby')
  const rt = document.createElement('rt')
  rt.textContent = above
  ruby.append(text, rt)
  return ruby
}
