import {
  PDFBool,
  PDFCheckBox,
  PDFDict,
  PDFDropdown,
  PDFHexString,
  PDFName,
  PDFOptionList,
  PDFRadioGroup,
  PDFStream,
  PDFTextField,
  StandardFonts,
  adjustDimsForRotation,
  componentsToColor,
  defaultDropdownAppearanceProvider,
  defaultTextFieldAppearanceProvider,
  lineTo,
  moveTo,
  reduceRotation,
  setLineWidth,
  setStrokingColor,
  stroke,
  type PDFDocument,
  type PDFField,
  type PDFFont,
  type PDFForm,
  type PDFOperator,
  type PDFWidgetAnnotation,
} from '@pdfme/pdf-lib'
import { groupedBy } from '../../../common'
import { readNumbers } from './annotations'
import type { PdfFormCut, PdfFormValue } from './channels'
import { embedEntryFont } from './entry-font'
import { listBoxes } from './listed-boxes'
import type { PageFonts } from './page-texts'

const [VALUE, LOOK, READERS_DRAW] = ['V', 'DA', 'NeedAppearances'].map(name => PDFName.of(name)) as [PDFName, PDFName, PDFName]
/** In the look of a field. */
const FONT_SIZE = /[\d.]+(?=\s+Tf\b)/
/** Of an entry that decides on its size itself, as the page shows it while it is written. The library would fill the field with a single word. */
const USUAL_PT = 11
/** Of a low field's height. */
const USUAL_SHARE = 0.75
/** Smaller letters cannot be read. */
const LEAST_PT = 4
const STEP_PT = 0.5
/** The library's, for letters of height 1. */
const LINE_HEIGHT = 1.2

/** As they are shown. Answers which did not fit. Fails for a field that the form does not have, or that is of another kind. */
export function fillForm(doc: PDFDocument, values: readonly PdfFormValue[]): PdfFormCut[] {
  const form = doc.getForm()
  dropLostFields(form)
  listBoxes(doc, new Set(values.map(({ name }) => name)))
  const fieldsNamed = fieldsByName(form)
  for (const entry of values) {
    const fields = fieldsNamed(entry.name)
    if (entry.kind === 'radio') {
      chooseButton(
        fields.map(field => (field instanceof PDFRadioGroup ? field : isOfOtherKind(field))),
        entry.value,
      )
    } else if (entry.kind === 'checkbox') {
      const boxes = fields.map(field => (field instanceof PDFCheckBox ? field : isOfOtherKind(field)))
      tick(boxes, entry)
    } else for (const field of fields) fillField(field, entry)
  }
  return values.flatMap(entry => {
    const limits = entry.kind === 'text' ? fieldsNamed(entry.name).map(field => limitOf(field)) : []
    const limit = Math.min(...limits)
    return entry.kind === 'text' && writtenText(entry).length > limit
      ? { name: entry.name, reason: `the field ${entry.name} takes ${limit} letters`, code: 'too-long' }
      : []
  })
}

/** Fields that somebody has deleted may still stand in the list of the form, where the library stumbles over them. */
function dropLostFields({ acroForm }: PDFForm): void {
  const fields = acroForm.Fields()
  for (let at = (fields?.size() ?? 0) - 1; at >= 0; at--) if (!(fields!.lookup(at) instanceof PDFDict)) fields!.remove(at)
}

/** Some programs write each button or box of a group as a field of its own, and give all one name. Fails for one that is not there. */
function fieldsByName(form: PDFForm): (name: string) => readonly PDFField[] {
  const fields = groupedBy(form.getFields(), field => field.getName())
  return name => fields.get(name) ?? [form.getField(name)]
}

function isOfOtherKind(field: PDFField): never {
  throw new TypeError(`the field ${field.getName()} is of another kind`)
}

/** Those with one name exclude each other. */
function tick(boxes: readonly PDFCheckBox[], { checked, value }: Extract<PdfFormValue, { kind: 'checkbox' }>): void {
  const states = boxes.map(box => (checked ? stateOf(box, value) : undefined))
  const isKnown = states.some(state => state !== undefined)
  for (const [at, box] of boxes.entries()) {
    const state = states[at]
    if (state) tickOnly(box, state)
    else if (checked && !isKnown) box.check()
    else box.uncheck()
  }
}

function limitOf(field: PDFField): number {
  return (field instanceof PDFTextField && field.getMaxLength()) || Infinity
}

function writtenText({ shown, value = '' }: Extract<PdfFormValue, { kind: 'text' }>): string {
  return shown ?? value
}

function fillField(field: PDFField, entry: Extract<PdfFormValue, { kind: 'text' | 'choice' }>): void {
  const { kind, value = '' } = entry
  if (kind === 'text') {
    if (!(field instanceof PDFTextField)) return isOfOtherKind(field)
    // The library refuses longer ones, and the save with them.
    field.setText(writtenText(entry).slice(0, limitOf(field)))
    // The old words with their formats.
    field.acroField.dict.delete(PDFName.of('RV'))
    return
  }
  if (!isChoice(field)) return
  const chosen = entry.values ?? (value ? [value] : [])
  if (chosen.length > 0) field.select([...chosen])
  else field.clear()
}

/** Buttons are told apart by the names of their states: two may have the same words. */
function chooseButton(groups: readonly PDFRadioGroup[], value: string | undefined): void {
  const states = groups.map(({ acroField }) => acroField.getOnValues().find(state => state.decodeText() === value))
  const isKnown = states.some(state => state !== undefined)
  for (const [at, group] of groups.entries()) {
    const state = states[at]
    if (state) group.acroField.setValue(state)
    else if (value && !isKnown) group.select(value)
    else group.clear()
    for (const button of group.acroField.getWidgets()) {
      const look = button.getDefaultAppearance() ?? ''
      // Readers that draw it anew would leave out its dot.
      if (!/\bTf\b/.test(look)) button.setDefaultAppearance(`${look} /ZaDb 0 Tf`)
    }
  }
}

/** What the form keeps may be other words than those that it shows. They are drawn by then. */
export function keepValues(doc: PDFDocument, values: readonly PdfFormValue[]): void {
  const fieldsNamed = fieldsByName(doc.getForm())
  for (const entry of values) {
    for (const field of fieldsNamed(entry.name)) {
      if (entry.kind === 'text' && entry.shown !== undefined) field.acroField.dict.set(VALUE, PDFHexString.fromText(entry.value ?? ''))
      if (entry.kind !== 'choice' || !isChoice(field)) continue
      const options = field.acroField.getOptions()
      const kept = field.getSelected().map(shown => {
        const option = options.find(({ display, value }) => (display ?? value).decodeText() === shown)
        return option?.value ?? PDFHexString.fromText(shown)
      })
      if (kept.length > 0) field.acroField.dict.set(VALUE, kept.length === 1 ? kept[0]! : doc.context.obj(kept))
    }
  }
}

function isChoice(field: PDFField): field is PDFDropdown | PDFOptionList {
  return field instanceof PDFDropdown || field instanceof PDFOptionList
}

function stateOf({ acroField }: PDFCheckBox, value: string | undefined): PDFName | undefined {
  return acroField
    .getWidgets()
    .flatMap(widget => widget.getOnValue() ?? [])
    .find(state => state.decodeText() === value)
}

/** The library knows of one box a field. */
function tickOnly({ acroField }: PDFCheckBox, state: PDFName): void {
  for (const widget of acroField.getWidgets()) {
    // Some have a value of their own, which readers would believe.
    widget.dict.delete(VALUE)
    widget.setAppearanceState(widget.getOnValue() === state ? state : PDFName.of('Off'))
  }
  acroField.dict.set(VALUE, state)
}

/** The fonts that filled fields name: readers that draw the fields of a form anew look for them in its own list. */
export async function listFormFonts(doc: PDFDocument): Promise<void> {
  const form = doc.getForm()
  const textFont = form.getDefaultFont()
  const tickFont = await doc.embedFont(StandardFonts.ZapfDingbats)
  // Some fields have a list of their own.
  const own = form.getFields().flatMap(({ acroField: { dict } }) => (dict.has(PDFName.of('DR')) ? dict : []))
  for (const owner of [form.acroForm.dict, ...own]) {
    const fonts = dictIn(dictIn(owner, 'DR'), 'Font')
    for (const [name, font] of [
      [textFont.name, textFont],
      ['ZaDb', tickFont],
    ] as const) {
      if (!fonts.has(PDFName.of(name))) fonts.set(PDFName.of(name), font.ref)
    }
  }
}

/** Also letters that the form's font lacks. Where no font has them, the field is left to the reader of the file, without what it showed. */
export async function drawFilled(doc: PDFDocument, fonts: PageFonts, values: readonly PdfFormValue[]): Promise<void> {
  const form = doc.getForm()
  const font = form.getDefaultFont()
  const draw = async (field: PDFField): Promise<boolean> => {
    try {
      drawField(field, font)
      return true
    } catch {
      return drawInOtherFont(doc, field, fonts)
    }
  }
  const asksReaders = form.acroForm.dict.lookup(READERS_DRAW) === PDFBool.True
  const names = new Set(values.map(({ name }) => name))
  // Boxes without a look of their own count as outdated, too, and would get another one.
  const changed = form.getFields().filter(field => names.has(field.getName()) && isOutdated(field))
  let hasAll = true
  for (const field of changed) hasAll = (await draw(field)) && hasAll
  if (!hasAll) form.acroForm.dict.set(READERS_DRAW, PDFBool.True)
  else if (asksReaders && changed.some(field => !isWrittenIn(font, shownText(field)))) {
    // These entries would take the form's font, and show nothing. What was drawn before may be older than the entries.
    const others = form.getFields().filter(field => !changed.includes(field) && (field instanceof PDFTextField || isChoice(field)))
    for (const field of others) hasAll = (await draw(field)) && hasAll
    if (hasAll) form.acroForm.dict.delete(READERS_DRAW)
  }
}

function drawField(field: PDFField, font: PDFFont): void {
  takeLook(field)
  for (const widget of field.acroField.getWidgets()) {
    keepTurn(widget)
    // The library takes a border of which only the colour is known for one without a width.
    const width = widget.getBorderStyle() ? 0 : borderWidth(widget)
    if (width > 0) widget.getOrCreateBorderStyle().setWidth(width)
  }
  if (field instanceof PDFTextField) {
    field.updateAppearances(font, whole(field.isCombed() ? drawCombed : defaultTextFieldAppearanceProvider))
  } else if (field instanceof PDFDropdown) field.updateAppearances(font, whole(defaultDropdownAppearanceProvider))
  else field.defaultUpdateAppearances(font)
}

/** Colour and size may be told once for the whole form, or for a group of its fields, where the library does not look. */
function takeLook({ acroField, doc }: PDFField): void {
  if (acroField.dict.has(LOOK)) return
  const look = acroField.getInheritableAttribute(LOOK) ?? doc.getForm().acroForm.dict.get(LOOK)
  if (look) acroField.dict.set(LOOK, look)
}

type WrittenField = PDFTextField | PDFDropdown

/**
 * A long entry gets smaller letters: on paper nobody can scroll to its end. The library would keep the size of this entry for the next one,
 * and for the field's other boxes.
 */
function whole<Field extends WrittenField>(
  draw: (field: Field, widget: PDFWidgetAnnotation, font: PDFFont) => unknown,
): (field: Field, widget: PDFWidgetAnnotation, font: PDFFont) => PDFOperator[] {
  return (field, widget, font) => {
    const owners = [field.acroField, widget]
    const wanted = sizeOf(widget) ?? sizeOf(field.acroField) ?? 0
    const { height } = boxSize(widget)
    // Letters of which no two lines fit were meant for a single word, or for none.
    const most = hasLines(field) ? Math.max(2 * USUAL_PT, height / 2) : height
    const [size = 0, ...sizes] = [wanted, ...owners.map(owner => sizeOf(owner) ?? wanted)].map(one => (one <= most ? one : 0))
    const entry = entryIn(field, widget, font)
    let fitting = size || Math.min(USUAL_PT, height * USUAL_SHARE)
    while (fitting > LEAST_PT && !entry.hasRoom(fitting)) fitting -= STEP_PT
    for (const owner of owners) writeSize(owner, fitting)
    // The library takes minutes to find the ends of a thousand lines.
    const parted = hasLines(field) ? { getText: () => entry.linesAt(fitting).join('\n') } : {}
    const drawn = draw(Object.assign(Object.create(field) as Field, parted), widget, font) as PDFOperator[]
    for (const [at, owner] of owners.entries()) writeSize(owner, sizes[at]!)
    return drawn
  }
}

function hasLines(field: WrittenField): field is PDFTextField {
  return field instanceof PDFTextField && field.isMultiline()
}

interface Entry {
  hasRoom: (sizePt: number) => boolean
  linesAt: (sizePt: number) => string[]
}

function entryIn(field: WrittenField, widget: PDFWidgetAnnotation, font: PDFFont): Entry {
  // The library leaves a point free on each side of the frame.
  const edges = 2 * ((widget.getBorderStyle()?.getWidth() ?? 0) + 1)
  const box = boxSize(widget)
  const [width, height] = [box.width - edges, box.height - edges]
  const text = ((field instanceof PDFTextField ? field.getText() : field.getSelected()[0]) ?? '').replaceAll('\t', '    ')
  const paragraphs = text.split(/\r\n|[\r\n\f\v]/).map(paragraph => paragraph.split(' '))
  const widths = new Map([' ', ...paragraphs.flat()].map(word => [word, font.widthOfTextAtSize(word, 1)]))
  const blank = widths.get(' ')!
  const linesAt = (sizePt: number): string[] =>
    paragraphs.flatMap(words => {
      const lines: string[][] = [[]]
      let end = 0
      for (const word of words) {
        const wide = widths.get(word)! + blank
        if (end > 0 && (end + wide) * sizePt > width) {
          lines.push([])
          end = 0
        }
        lines.at(-1)!.push(word)
        end += wide
      }
      return lines.map(line => line.join(' '))
    })
  const hasRoom = (sizePt: number): boolean =>
    hasLines(field)
      ? linesAt(sizePt).length * font.heightAtSize(sizePt) * LINE_HEIGHT <= height
      : font.widthOfTextAtSize(paragraphs.flat().join(' '), sizePt) <= width
  return { hasRoom, linesAt }
}

type SizeOwner = WrittenField['acroField'] | PDFWidgetAnnotation

function sizeOf(owner: SizeOwner): number | undefined {
  const size = FONT_SIZE.exec(owner.getDefaultAppearance() ?? '')?.[0]
  return size === undefined ? undefined : Number(size)
}

function writeSize(owner: SizeOwner, size: number): void {
  const look = owner.getDefaultAppearance()
  if (look) owner.setDefaultAppearance(look.replace(FONT_SIZE, String(size)))
}

/** A program that has turned a page may have turned only the looks of its fields. New ones have to be told. */
function keepTurn(widget: PDFWidgetAnnotation): void {
  const looks = widget.dict.lookup(PDFName.of('AP'))
  const drawn = looks instanceof PDFDict ? looks.lookup(PDFName.of('N')) : undefined
  if (widget.getAppearanceCharacteristics()?.getRotation() !== undefined || !(drawn instanceof PDFStream)) return
  const [a = 1, b = 0] = readNumbers(drawn.dict.lookup(PDFName.of('Matrix')))
  const turn = (360 + Math.round((Math.atan2(b, a) * 2) / Math.PI) * 90) % 360
  if (turn !== 0) widget.getOrCreateAppearanceCharacteristics().setRotation(turn)
}

function borderWidth({ dict }: PDFWidgetAnnotation): number {
  const looks = dict.lookup(PDFName.of('MK'))
  if (!(looks instanceof PDFDict && looks.has(PDFName.of('BC')))) return 0
  return readNumbers(dict.lookup(PDFName.of('Border')))[2] ?? 1
}

/** With the lines between its boxes, which the library leaves out. */
function drawCombed(field: PDFTextField, widget: PDFWidgetAnnotation, font: PDFFont): PDFOperator[] {
  const drawn = defaultTextFieldAppearanceProvider(field, widget, font) as PDFOperator[]
  const looks = widget.getAppearanceCharacteristics()
  const color = componentsToColor(looks?.getBorderColor())
  const lineWidth = widget.getBorderStyle()?.getWidth() ?? 0
  const count = field.getMaxLength() ?? 0
  if (!color || lineWidth === 0 || count < 2) return drawn
  const { width, height } = adjustDimsForRotation(widget.getRectangle(), reduceRotation(looks?.getRotation()))
  const lines = Array.from({ length: count - 1 }, (_, at) => {
    const x = ((at + 1) * width) / count
    return [moveTo(x, 0), lineTo(x, height)]
  })
  return [...drawn, setStrokingColor(color), setLineWidth(lineWidth), ...lines.flat(), stroke()]
}

/** Another field whose look the file has lost stays as it is. */
function isOutdated(field: PDFField): boolean {
  try {
    return field.needsAppearancesUpdate()
  } catch {
    return false
  }
}

function isWrittenIn(font: PDFFont, text: string): boolean {
  try {
    font.encodeText(text)
    return true
  } catch {
    return false
  }
}

/** Answers whether there was one. */
async function drawInOtherFont(doc: PDFDocument, field: PDFField, fonts: PageFonts): Promise<boolean> {
  const { acroField } = field
  const widgets = acroField.getWidgets()
  try {
    const font = await embedEntryFont(doc, fonts, shownText(field))
    drawField(field, font)
    // This font has the letters of this entry alone: the next one is written in the form's.
    for (const owner of [acroField, ...widgets]) {
      const look = owner.getDefaultAppearance()
      if (look) owner.setDefaultAppearance(look.replace(font.name, doc.getForm().getDefaultFont().name))
    }
    return true
  } catch (error) {
    console.warn('[pdf] an entry of a form is left to the readers of the file:', error)
    for (const { dict } of widgets) dict.delete(PDFName.of('AP'))
    return false
  }
}

function shownText(field: PDFField): string {
  if (field instanceof PDFTextField) return field.getText() ?? ''
  return isChoice(field) ? [...field.getOptions(), ...field.getSelected()].join('') : ''
}

/** As the reader of the field sees it. */
function boxSize(widget: PDFWidgetAnnotation): { width: number; height: number } {
  return adjustDimsForRotation(widget.getRectangle(), reduceRotation(widget.getAppearanceCharacteristics()?.getRotation()))
}

/** Made when it is not there. */
export function dictIn(dict: PDFDict, name: string): PDFDict {
  const found = dict.lookup(PDFName.of(name))
  if (found instanceof PDFDict) return found
  const made = dict.context.obj({})
  dict.set(PDFName.of(name), made)
  return made
}
