// A new slide for each layout of real presentations, with words in all places for text: another program shows them in the same size,
// colour and weight as this one.

import { execFileSync } from 'node:child_process'
import { openPptx, savePptx } from '../../main/pptx'
import { runTxn, type EditOp } from '../../main/pptx/edit'
import type { OpenedDeck, TextRun } from '../../main/pptx/model'
import { listSlideLayouts } from '../../main/pptx/reader'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { Office } from '../readers/office'

/**
 * Matches the whole kind, so places for pictures, dates or slide numbers are passed over, as are
 * elements without a kind.
 */
const FOR_TEXT = /^(?:title|ctrTitle|subTitle|body|obj)$/
/** Of 255: programs round shades differently. */
const SAME_SHADE = 6
/**
 * Added to the size of the run: at 18 pt a print of 19 passes and one of 20 is told.
 */
const SAME_SIZE_PT = 1.5
/** The other program's letters in a PDF. */
const FONT = /<fontspec id="(\d+)" size="(-?\d+)" family="([^"]*)" color="#(\w+)"/g
const TEXT = /<text [^>]*font="(\d+)">(.*?)<\/text>/g
/**
 * Slide, place and level, as `writeOnLayouts` writes them: "S2P1L0". The level is one digit, so
 * words printed without a space between them still come apart. Case is ignored because a layout
 * may show its text in capitals.
 */
const WORD = /S\d+P\d+L\d/gi

const EXPLAINED: Readonly<Record<string, string>> = {
  'pptx/animations-transitions.pptx':
    'its title doubles the saturation of a colour that is fully saturated; the other program prints that white',
}

interface Expected {
  run: TextRun
  /** The layout and the kind of the place. */
  where: string
}

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  for (const folder of ['pptx', 'public/pptx']) {
    for (const name of corpusFiles(folder, /^(?!broken|encrypted|no-slides).*\.pp[ts][xm]$/)) {
      if (EXPLAINED[`${folder}/${name}`] !== undefined) continue
      const opened = await openPptx(readCorpusFile(folder, name))
      // Changes `opened` itself, so it has to come before `savePptx`.
      const expected = writeOnLayouts(opened)
      const { pdf } = await office.print(await savePptx(opened), 'pptx')
      // Places on several slides may differ in the same way; the set tells that once for each
      // file.
      for (const problem of new Set(differences(expected, pdf))) problems.push(`${name}, ${problem}`)
    }
  }
  return problems
}

/** What is written, by its words. The old slides go. */
function writeOnLayouts(opened: OpenedDeck): Map<string, Expected> {
  // Any failed edit throws, which ends the run: a text that was not written could not be compared.
  const edit = (...ops: EditOp[]): void => {
    const { failures } = runTxn(opened, { ops, now: new Date(0) })
    if (failures) throw new Error(failures[0]!.error)
  }
  const { slides } = opened.deck
  const old = slides.length
  // Each new slide goes behind the last one. The old ones are deleted only afterwards, since until
  // then there is always a slide to aim at.
  for (const { path } of listSlideLayouts(opened.archive)) {
    edit({ op: 'addSlideWithLayout', layoutPath: path, target: { slide: slides.length - 1 } })
  }
  // After each deletion the next old slide is the first. With 3 old slides and 5 layouts, three
  // deletions leave the 5 new ones.
  for (let count = 0; count < old; count++) edit({ op: 'deleteSlide', target: { slide: 0 } })

  const expected = new Map<string, Expected>()
  for (const [slide, { elements, layoutPath }] of slides.entries()) {
    for (const [place, { id }] of [...elements].entries()) {
      const kind = 'placeholder' in elements[place]! ? (elements[place].placeholder ?? '') : ''
      if (!FOR_TEXT.test(kind)) continue
      // Titles of all kinds get one paragraph; other places get a second one a level deeper, whose
      // looks may differ.
      const levels = /title/i.test(kind) ? [0] : [0, 1]
      const paragraphs = levels.map(level => ({ level, runs: [{ text: `S${slide}P${place}L${level}` }] }))
      edit({ op: 'setText', target: { slide, el: id }, paragraphs })
      // Looked up again after the edit, to get the runs as the model has them now, with the size,
      // colour and weight to compare.
      const written = slides[slide]!.elements[place]!
      const runs = 'text' in written ? (written.text?.paragraphs.flatMap(paragraph => paragraph.runs) ?? []) : []
      for (const run of runs) expected.set(run.text, { run, where: `${layoutPath}, ${kind}` })
    }
  }
  return expected
}

/** The other program shrinks a text that its place is too small for, so only larger letters are wrong. */
function differences(expected: ReadonlyMap<string, Expected>, pdf: Uint8Array): string[] {
  const options = { input: pdf, encoding: 'utf8', maxBuffer: 1 << 28 } as const
  // Zoom 1 keeps sizes in points, as the runs have them; by default `pdftohtml` enlarges by 1.5
  // and 18 would read as 27. The first "-" stands for the input.
  const xml = execFileSync('pdftohtml', ['-xml', '-i', '-stdout', '-zoom', '1', '-', 'unused'], options)
  const fonts = new Map(
    Array.from(xml.matchAll(FONT), ([, id, size, family, colour]) => [id, { size: Number(size), family: family!, colour: colour! }]),
  )
  return Array.from(xml.matchAll(TEXT)).flatMap(([, id, content]) => {
    const { size, family, colour } = fonts.get(id)!
    const isBold = /bold/i.test(family) || content!.includes('<b>')
    return Array.from(content!.replaceAll(/<[^>]*>/g, '').matchAll(WORD)).flatMap(([word]) => {
      // Tags are gone by now, so a word with markup inside is still found. Text of the layout
      // itself matches no `WORD` and is never looked up.
      const { run, where } = expected.get(word.toUpperCase())!
      const told = (what: string, ours: unknown, theirs: unknown): string =>
        `${where}: ${what} is ${String(ours)}, elsewhere ${String(theirs)}`
      // A run without a size counts as 18 pt, one without a colour as black, and one without a
      // weight as not bold.
      return [
        ...(size > (run.fontSize ?? 18) + SAME_SIZE_PT ? [told('size', run.fontSize, size)] : []),
        ...(areAlike(run.color ?? '#000000', `#${colour}`) ? [] : [told('colour', run.color, colour)]),
        ...(isBold === (run.bold === true) ? [] : [told('weight', run.bold, isBold)]),
      ]
    })
  })
}

/**
 * Compares red, green and blue one by one: #102030 and #162030 are alike with 6 between them,
 * #172030 is not. A colour that cannot be read gives NaN and is never alike.
 */
function areAlike(one: string, other: string): boolean {
  return [1, 3, 5].every(at => {
    const [a, b] = [one, other].map(colour => Number.parseInt(colour.slice(at, at + 2), 16))
    return Math.abs(a! - b!) <= SAME_SHADE
  })
}
