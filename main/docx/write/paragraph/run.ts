// One run as XML: text with its format, fields, notes and objects.

import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../../common'
import { element } from '../../../office-graphics/markup'
import { escapeXmlText } from '../../../office-graphics/xml'
import { tableOf, type CharacterFormat, type DocRun } from '../../model'
import { mergeRPrModel } from './run-properties'

/** The marks of a field, each in a run of its own. */
const BEGIN = '<w:r><w:fldChar w:fldCharType="begin"/></w:r>'
const SEPARATE = '<w:r><w:fldChar w:fldCharType="separate"/></w:r>'
const END = '<w:r><w:fldChar w:fldCharType="end"/></w:r>'

const CHARACTER_ELEMENTS = tableOf<string>({
  '\t': '<w:tab/>',
  '\n': '<w:br/>',
  '\f': '<w:br w:type="page"/>',
  '\v': '<w:br w:type="column"/>',
  '\u00ad': '<w:softHyphen/>',
})
/** Characters that stand for a number of every page. */
export const PAGE_FIELDS = tableOf({ [PAGE_MARK]: ' PAGE ', [TOTAL_PAGES_MARK]: ' NUMPAGES ' })

/** Words in letters that are written from the right, with what stands between them. */
const FROM_RIGHT = /([\p{Script=Arabic}\p{Script=Hebrew}](?:\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}])*)/u

const FROM_LEFT = /(?![\p{Script=Arabic}\p{Script=Hebrew}])\p{L}/u

const CHECKBOXES = tableOf<number>({ '\u2610': 0, '\u2612': 1 })

/** A field with its instruction and the result that shows until it is computed. Each reader takes its look from another of the runs. */
export function fieldXml(instruction: string, result: string, format: CharacterFormat = {}): string {
  return aroundResult(instruction, `<w:r>${mergeRPrModel(format, false)}<w:t>${result}</w:t></w:r>`, mergeRPrModel(format, false))
}

function aroundResult(instruction: string, resultXml: string, rPr: string): string {
  const formatted = (runs: string): string => (rPr ? runs.replaceAll('<w:r>', `<w:r>${rPr}`) : runs)
  return formatted(BEGIN + instructionXml(instruction) + SEPARATE) + resultXml + formatted(END)
}

function resultFieldXml(run: DocRun, instruction: string, result: string, inHyperlink: boolean): string {
  return aroundResult(instruction, textRunXml(run, result, inHyperlink), mergeRPrModel(run, inHyperlink))
}

/** One or more `w:r`, or what stands in a run's place. */
export function runFragmentXml(run: DocRun, inHyperlink = false): string {
  const xml = liveFragmentXml(run, inHyperlink)
  const isField = (run.refField ?? run.instrField ?? run.fieldXml ?? run.xeTerm) !== undefined
  return isField ? fieldAsChanged(xml, run.del !== undefined) : xml
}

function liveFragmentXml(run: DocRun, inHyperlink: boolean): string {
  const { text } = run
  if (run.rangeMarkXml !== undefined) return run.rangeMarkXml
  const pageField = PAGE_FIELDS[text]
  if (pageField) return resultFieldXml(run, run.instrField === undefined ? pageField : ` ${run.instrField} `, '1', inHyperlink)
  if (run.fieldXml !== undefined) return run.fieldXml
  if (run.math) return run.math.omml
  if (run.ruby) return `<w:r>${run.ruby.xml}</w:r>`
  if (run.image) return (text && textRunXml(run, text, inHyperlink)) + `<w:r>${run.rawRPr ?? ''}${run.image.xml}</w:r>`
  if (run.noteRef) return noteReferenceXml(run, run.noteRef)
  if (run.refField !== undefined) return resultFieldXml(run, run.refInstr ?? ` REF ${unquoted(run.refField)} \\h `, text, inHyperlink)
  if (run.instrField !== undefined) {
    if (run.fldBeginXml !== undefined) return checkboxesXml(run, run.fldBeginXml, inHyperlink)
    return resultFieldXml(run, ` ${run.instrField} `, text, inHyperlink)
  }
  const entry = run.xeTerm === undefined ? '' : BEGIN + instructionXml(` XE "${unquoted(run.xeTerm)}" `) + END
  return textRunsXml(run, text, inHyperlink) + entry
}

/**
 * Word processors read blanks from the left unless their run says otherwise: a name of several words would stand the wrong way round. What
 * is written on behind one has its format, and is read from the left again.
 */
function textRunsXml(run: DocRun, text: string, inHyperlink: boolean): string {
  const isOfStyle = run.rtl === undefined && run.cs
  const isMixed = FROM_RIGHT.test(text) && (!run.rtl || FROM_LEFT.test(text))
  if (!isMixed || isOfStyle || run.rtl === false) return text && textRunXml(run, text, inHyperlink)
  const [left, right] = [undefined, true as const].map((rtl): DocRun => ({ ...run, rtl, cs: rtl }))
  const parts = text.split(FROM_RIGHT)
  return parts.map((part, index) => part && textRunXml(index % 2 === 0 ? left! : right!, part, inHyperlink)).join('')
}

/** Deleted text has names of its own. */
function fieldAsChanged(xml: string, isDeleted: boolean): string {
  return xml.replace(/(<\/?w:)(?:(t|delText)|instrText|delInstrText)(?=[\s/>])/g, (_, start: string, text: string | undefined) => {
    const name = text ? (isDeleted ? 'delText' : 't') : isDeleted ? 'delInstrText' : 'instrText'
    return start + name
  })
}

function instructionXml(instruction: string): string {
  return `<w:r>${textXml('w:instrText', instruction)}</w:r>`
}

/** The number is not written: whoever shows the document counts. A mark of the note's own follows its reference. */
function noteReferenceXml(run: DocRun, { kind, id, hasOwnMark }: NonNullable<DocRun['noteRef']>): string {
  const reference = element(`w:${kind}Reference`, { 'w:customMarkFollows': hasOwnMark && '1', 'w:id': id })
  const format = run.rawRPr === undefined ? '<w:rPr><w:vertAlign w:val="superscript"/></w:rPr>' : mergeRPrModel(run, false)
  return `<w:r>${format}${reference}${hasOwnMark ? textXml(textName(run), run.text) : ''}</w:r>`
}

/** Each box is a field of its own, made from the run that began the one in the file. */
function checkboxesXml(run: DocRun, fldBeginXml: string, inHyperlink: boolean): string {
  const instruction = instructionXml(` ${run.instrField} `) + SEPARATE
  return run.text
    .split(/([\u2610\u2612])/)
    .map(piece => {
      const state = CHECKBOXES[piece]
      if (state === undefined) return piece && textRunXml(run, piece, inHyperlink)
      const checked = `<w:checked w:val="${state}"/>`
      const begin = fldBeginXml
        .replaceAll(/<w:checked(?:\s[^<>]*)?\/>/g, '')
        .replace(/<w:checkBox\s*\/>|<\/w:checkBox>/, end => (end.startsWith('</') ? checked + end : `<w:checkBox>${checked}</w:checkBox>`))
      return begin + instruction + END
    })
    .join('')
}

/** One `w:r` with the run's properties; an empty text leaves it with nothing else. */
function textRunXml(run: DocRun, text: string, inHyperlink: boolean): string {
  const name = textName(run)
  const content = text.split(/([\t\n\f\v\u00ad])/).map(piece => CHARACTER_ELEMENTS[piece] ?? (piece && textXml(name, piece)))
  return `<w:r>${mergeRPrModel(run, inHyperlink)}${content.join('')}</w:r>`
}

function textName(run: DocRun): string {
  return run.del ? 'w:delText' : 'w:t'
}

function textXml(name: string, text: string): string {
  return `<${name} xml:space="preserve">${escapeXmlText(text)}</${name}>`
}

function unquoted(text: string): string {
  return text.replaceAll('"', '')
}
