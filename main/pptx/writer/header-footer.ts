// Footers, dates and slide numbers: ordinary placeholders at the lower edge of every slide.

import { editFirst, element, setAttrs } from '../../office-graphics/markup'
import type { Offset, OpenedDeck, ShapeElement, Slide, SlideElement, TextAlign, TextRun } from '../model'
import { DEFAULT_BODY_INSETS, numberOnLayout, ownPlace, placeOnMaster, uid } from '../reader'
import { pruneTimingForSpids } from './animations/animations'
import { appendRawElements, materializeSlide } from './materialize'
import { cNvPrIdsInXml } from './new-elements/delete-element'
import { placedAt, pushElement, rectangleXml } from './new-elements/placed'
import { patchedElementXml } from './patched-element'
import { nextCNvPrId } from './shape-ids'
import { xfrmXml } from './shapes/transforms'
import { generateParagraphXml } from './text/paragraphs'

export interface HeaderFooterState {
  footer: string | null
  slideNum: boolean
  date: string | null
  /** The date is that of the day on which the slide is shown. */
  dateAuto?: boolean
}

type Kind = 'dt' | 'ftr' | 'sldNum'

interface Place {
  idx: number
  sz: string
  name: string
  align: TextAlign
  /** The left edge, as a share of the slide's width. */
  left: number
  width: number
}

const PLACES: Record<Kind, Place> = {
  dt: { idx: 10, sz: 'half', name: 'Date Placeholder', align: 'left', left: 0.05, width: 0.22 },
  ftr: { idx: 11, sz: 'quarter', name: 'Footer Placeholder', align: 'center', left: 0.3, width: 0.4 },
  sldNum: { idx: 12, sz: 'quarter', name: 'Slide Number Placeholder', align: 'right', left: 0.86, width: 0.09 },
}
const LOOK = { fontSize: 12, color: '898989' }

/**
 * On all slides. What the settings leave out stays, and so do the place and the look of what a slide has. False when every slide says so
 * already.
 */
export function applyHeaderFooter(opened: OpenedDeck, settings: Partial<HeaderFooterState>): boolean {
  const changes = opened.deck.slides.map((slide, index) => {
    const shown = readHeaderFooter(slide)
    const gone = new Set<SlideElement>()
    const changed = new Map<SlideElement, SlideElement>()
    const added: [Kind, Text][] = []
    for (const [kind, text] of textsOf(settings, index + 1)) {
      const shapes = slide.elements.filter(isHeaderFooter).filter(({ placeholder }) => placeholder === kind)
      const last = shapes.at(-1)
      if (!text) for (const shape of shapes) gone.add(shape)
      else if (!last) added.push([kind, text])
      else if (!isShown(shown, kind, text)) changed.set(last, withText(last, text))
    }
    if (gone.size + changed.size + added.length === 0) return false
    slide.elements = slide.elements.map(shape => changed.get(shape) ?? shape)
    dropShapes(slide, gone)
    for (const [kind, text] of added) addPlaceholder(opened, slide, kind, text)
    materializeSlide(opened, index)
    return true
  })
  return changes.includes(true)
}

export function readHeaderFooter({ elements }: Slide): HeaderFooterState {
  const textOf = (kind: Kind): string | null => {
    const shape = elements.filter(isHeaderFooter).findLast(({ placeholder }) => placeholder === kind)
    const paragraphs = shape?.text?.paragraphs ?? []
    return (
      paragraphs
        .map(({ runs }) => runs.map(run => run.text).join(''))
        .join('\n')
        .trim() || null
    )
  }
  const shapes = elements.filter(isHeaderFooter)
  const dates = shapes.filter(({ placeholder }) => placeholder === 'dt').flatMap(({ text }) => text?.paragraphs ?? [])
  const dateAuto = dates.some(({ runs }) => runs.some(({ field }) => field?.startsWith('datetime')))
  const slideNum = shapes.some(({ placeholder }) => placeholder === 'sldNum')
  return { footer: textOf('ftr'), slideNum, date: textOf('dt'), ...(dateAuto && { dateAuto }) }
}

function dropShapes(slide: Slide, gone: ReadonlySet<SlideElement>): void {
  slide.elements = slide.elements.filter(shape => !gone.has(shape))
  slide.structureDirty = true
  pruneTimingForSpids(slide, new Set([...gone].flatMap(({ anchor }) => [...cNvPrIdsInXml(anchor.originalXml)])))
}

/**
 * A new slide gets what those beside it show at their lower edge: most decks have it on all slides but the title. What it brought from
 * another deck, such as the name of another client, gives way to that.
 */
export function continueHeaderFooter(opened: OpenedDeck, index: number): void {
  const { slides } = opened.deck
  const slide = slides[index]
  const near = [slides[index - 1], slides[index + 1]].find(beside => beside?.elements.some(isHeaderFooter))
  if (!slide || !near) return
  dropShapes(slide, new Set(slide.elements.filter(isHeaderFooter)))
  // On another master they stand elsewhere, and in other colours.
  if (near.masterPath !== slide.masterPath) {
    for (const [kind, text] of textsOf(readHeaderFooter(near), index + 1)) if (text) addPlaceholder(opened, slide, kind, text)
    slide.structureDirty = true
    materializeSlide(opened, index)
    return
  }
  const id = nextCNvPrId(slide)
  const copies = near.elements
    .filter(isHeaderFooter)
    .map(patchedElementXml)
    // What they refer to belongs to the other slide.
    .filter(xml => !/ r:\w+="/.test(xml))
    .map((xml, at) => editFirst(xml, 'p:cNvPr', own => setAttrs(own, { id: id + at })))
  appendRawElements(opened, index, copies)
}

export function isHeaderFooter(shape: SlideElement): shape is ShapeElement {
  return (shape.type === 'text' || shape.type === 'shape') && Object.hasOwn(PLACES, shape.placeholder ?? '')
}

type Text = Pick<TextRun, 'text' | 'field'>

/** Null for what is to go. */
function textsOf({ date, dateAuto, footer, slideNum }: Partial<HeaderFooterState>, number: number): [kind: Kind, text: Text | null][] {
  const texts: [Kind, Text | '' | false | null | undefined][] = [
    ['dt', date && { text: date, ...(dateAuto && { field: 'datetime1' }) }],
    ['ftr', footer && { text: footer }],
    ['sldNum', slideNum && { text: String(number), field: 'slidenum' }],
  ]
  return texts.flatMap(([kind, text]) => (text === undefined ? [] : [[kind, text || null]]))
}

function isShown({ date, dateAuto = false, footer }: HeaderFooterState, kind: Kind, { text, field }: Text): boolean {
  if (kind === 'sldNum') return true
  if (kind === 'ftr') return footer === text
  return dateAuto === (field !== undefined) && (dateAuto || date === text)
}

/** In the look of the old one. */
function withText(shape: ShapeElement, text: Text): ShapeElement {
  const [paragraph] = shape.text?.paragraphs ?? []
  const { field: _, fieldId: _id, ...look } = paragraph?.runs[0] ?? { text: '' }
  const body = shape.text ?? { insets: DEFAULT_BODY_INSETS, autofit: 'none', wrap: true }
  return { ...shape, text: { ...body, paragraphs: [{ ...paragraph, runs: [{ ...look, ...text }] }] }, dirty: true }
}

/**
 * Where the layout of the slide has it, or else the master, and as it looks there. The place is stated all the same: some programs show a footer that says
 * nothing of itself in letters of their own.
 */
function addPlaceholder({ archive, deck }: OpenedDeck, slide: Slide, type: Kind, text: Text): void {
  const { layoutPath = '' } = slide
  const id = nextCNvPrId(slide)
  const { idx, sz, name, align, left, width } = PLACES[type]
  const { cx, cy } = deck.size
  const usual: Offset = { x: Math.round(left * cx), y: Math.round(0.93 * cy), cx: Math.round(width * cx), cy: Math.round(0.045 * cy) }
  const own = ownPlace(archive, layoutPath, { type })
  const onMaster = own ? undefined : placeOnMaster(archive, layoutPath, { type })
  const known = own ?? onMaster?.place
  const number = own ? numberOnLayout(archive, layoutPath, { type }) || undefined : idx
  const nonVisual =
    element('p:cNvPr', { id, name: `${name} ${id}` }) +
    '<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>' +
    element('p:nvPr', {}, element('p:ph', { type, sz, idx: number }))
  const bodyPr = element('a:bodyPr', known ? {} : { vert: 'horz', lIns: 0, tIns: 0, rIns: 0, bIns: 0, rtlCol: 0, anchor: 'ctr' })
  const { place: _, align: alignThere, ...lookThere } = onMaster ?? {}
  const paragraph = generateParagraphXml(
    known ? { ...(alignThere && { align: alignThere }), runs: [{ ...text, ...lookThere }] } : { align, runs: [{ ...text, ...LOOK }] },
  )
  const originalXml = element(
    'p:sp',
    {},
    element('p:nvSpPr', {}, nonVisual) +
      element('p:spPr', {}, known ? xfrmXml(known) : rectangleXml(usual)) +
      element('p:txBody', {}, `${bodyPr}<a:lstStyle/>${paragraph}`),
  )
  pushElement(slide, { id: uid('hfnew'), type: 'text', anchor: { originalXml }, transform: known ?? placedAt(usual) })
}
