import { FPDF_ANNOT_WIDGET, readEntry, readUtf16, withAlloc, withText, type Pdfium } from '../../../main/pdf/pdfium'
import type { FormField, Matrix } from './messages'
import { readNumberLook, readTotal } from './form-scripts'
import { mapBox } from './places'
import { keyOf, rectOf, type NotedPage } from './saved-notes'

/** By PDFium's numbers. Push buttons are not filled in. */
const KINDS: Readonly<Record<number, FormField['kind']>> = {
  2: 'checkbox',
  3: 'radio',
  4: 'choice',
  5: 'choice',
  6: 'text',
  7: 'signature',
}
const READ_ONLY = 1
const SEVERAL_LINES = 1 << 12
const OWN_CHOICE = 1 << 18
const SEVERAL_CHOICES = 1 << 21
/** PDFium tells the numbers of entries so exactly that smaller ones have all their flags. */
const MOST_EXACT = 1 << 24
const COMBO_BOX = 4
const LIST_BOX = 5
/** Scripts of a field, by PDFium's numbers: when it is shown, and when another one has changed. */
const SHOWN = 13
const CALCULATED = 15
const ALIGNMENTS = ['start', 'center', 'end'] as const
const HIDDEN = 2
/** As `main/pdf/edit` writes it. */
const SIGNS = 'DovetrailFormField'

/** In the order in which the page lists them. */
export function readFormFields(pdfium: Pdfium, form: number, { page, handle, toView }: NotedPage): FormField[] {
  const fields: FormField[] = []
  /** The signatures that somebody has drawn or put as pictures, by the names of their fields. */
  const signatures = new Map<string, string>()
  const sizes = new Map<string, number>()
  const count = pdfium.FPDFPage_GetAnnotCount(handle)
  for (let at = 0; at < count; at++) {
    const annotation = pdfium.FPDFPage_GetAnnot(handle, at)
    if (annotation === 0) continue
    const isShown = (pdfium.FPDFAnnot_GetFlags(annotation) & HIDDEN) === 0
    const isField = pdfium.FPDFAnnot_GetSubtype(annotation) === FPDF_ANNOT_WIDGET && isShown
    const type = isField ? pdfium.FPDFAnnot_GetFormFieldType(form, annotation) : 0
    signatures.set(readEntry(pdfium, annotation, SIGNS), keyOf(page, at))
    if (KINDS[type]) fields.push(readField(pdfium, form, annotation, type, toView, sizes))
    pdfium.FPDFPage_CloseAnnot(annotation)
  }
  return fields.map(field => {
    const signature = field.kind === 'signature' ? signatures.get(field.name) : undefined
    return signature === undefined ? field : { ...field, signature }
  })
}

/**
 * PDFium looks through all fields of the form whenever it is asked about one. Where the box on the page is the whole field, its own
 * entries say the same at once.
 */
function readField(pdfium: Pdfium, form: number, annotation: number, type: number, toView: Matrix, sizes: Map<string, number>): FormField {
  const kind = KINDS[type]!
  const isWhole = !hasEntry(pdfium, annotation, 'Parent')
  const maxLength = kind === 'text' ? readNumber(pdfium, annotation, 'MaxLen') : undefined
  const ownFlags = isWhole ? (readNumber(pdfium, annotation, 'Ff') ?? 0) : MOST_EXACT
  const flags = ownFlags < MOST_EXACT ? ownFlags : pdfium.FPDFAnnot_GetFormFieldFlags(form, annotation)
  const choices = kind === 'choice' ? Math.max(0, pdfium.FPDFAnnot_GetOptionCount(form, annotation)) : 0
  const labels = Array.from({ length: choices }, (_, index) =>
    readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetOptionLabel(form, annotation, index, buffer, size)),
  )
  const chosen = labels.filter((_, index) => pdfium.FPDFAnnot_IsOptionSelected(form, annotation, index))
  const hasScripts = kind === 'text' && !(isWhole && !hasEntry(pdfium, annotation, 'AA'))
  const script = (event: number): string =>
    hasScripts
      ? readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetFormAdditionalActionJavaScript(form, annotation, event, buffer, size))
      : ''
  const [total, numberLook] = [readTotal(script(CALCULATED)), readNumberLook(script(SHOWN))]
  const name = isWhole
    ? readEntry(pdfium, annotation, 'T')
    : readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetFormFieldName(form, annotation, buffer, size))
  const words = isWhole
    ? readEntry(pdfium, annotation, 'TU')
    : readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetFormFieldAlternateName(form, annotation, buffer, size))
  // Fields that say the same of their letters have them of one size.
  const look = isWhole ? readEntry(pdfium, annotation, 'DA') : undefined
  const sizePt =
    sizes.get(look ?? '?') ??
    withAlloc(pdfium, 4, place => (pdfium.FPDFAnnot_GetFontSize(form, annotation, place) ? pdfium.memory.HEAPF32[place / 4]! : 0))
  if (look !== undefined) sizes.set(look, sizePt)
  return {
    name,
    label: words || name,
    kind,
    box: mapBox(toView, rectOf(pdfium, annotation)),
    // The form may keep another word for a choice than it shows.
    value:
      chosen[0] ??
      ((isWhole && kind === 'text' && readEntry(pdfium, annotation, 'V')) ||
        readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetFormFieldValue(form, annotation, buffer, size))),
    isChecked:
      kind === 'signature'
        ? hasEntry(pdfium, annotation, 'V')
        : // PDFium's own function says "no" to ticked ones as well.
          !['', 'Off'].includes(readEntry(pdfium, annotation, 'AS')),
    isReadOnly: (flags & READ_ONLY) !== 0,
    hasLines: kind === 'text' ? (flags & SEVERAL_LINES) !== 0 : type === LIST_BOX,
    ...(maxLength !== undefined && { maxLength }),
    ...(kind === 'text' && maxLength === undefined && !isWhole && { isShared: true }),
    ...((flags & SEVERAL_CHOICES) !== 0 && kind === 'choice' && { chosen }),
    ...((flags & OWN_CHOICE) !== 0 && type === COMBO_BOX && { takesOthers: true }),
    ...(sizePt > 0 && { sizePt }),
    ...(total && { total }),
    ...(numberLook && { look: numberLook }),
    align: ALIGNMENTS[(kind === 'text' && readNumber(pdfium, annotation, 'Q')) || 0] ?? 'start',
    options:
      kind === 'radio' || kind === 'checkbox'
        ? [readUtf16(pdfium, (buffer, size) => pdfium.EPDFAnnot_GetButtonExportValue(annotation, buffer, size))]
        : labels,
  }
}

function hasEntry(pdfium: Pdfium, annotation: number, name: string): boolean {
  return withText(pdfium, name, key => Boolean(pdfium.FPDFAnnot_HasKey(annotation, key)))
}

function readNumber(pdfium: Pdfium, annotation: number, name: string): number | undefined {
  return withText(pdfium, name, key =>
    withAlloc(pdfium, 4, value => (pdfium.FPDFAnnot_GetNumberValue(annotation, key, value) ? pdfium.memory.HEAPF32[value / 4] : undefined)),
  )
}
