// All words, pictures, equations, charts and boxes that another office program prints of a Word document are on our pages, too.

import type { Page } from 'playwright-core'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { inDocsPage } from '../../test/fakes/browser-page'
import type { Office } from '../readers/office'
import { countPrintedObjects, type ObjectCounts, type ObjectKind } from '../readers/printed-objects'
import { withoutSpace } from '../readers/printed-text'
import { printedWords } from '../readers/printed-words'

/** They have a password, or are broken on purpose. */
const UNREADABLE = /^(?:encrypted|broken)|password|protected|clusterfuzz/

/** Why words of these are not on our pages. */
const REASONS = new Map([
  ['everything-in-one.docx', 'a prompt of the other program'],
  ['docling__drawingml.docx', 'the title of a chart that has none is in the language of the program'],
  ['docx4j__binding-simple.docx', 'controls show what stands in the text, not the data that they are bound to'],
  ['poi__WordWithAttachments.docx', 'they are drawn in a picture'],
])

/** Why there are fewer objects in these. */
const OTHER_OBJECTS = new Map([
  ['form-checkboxes-legacy.docx', 'a frame around a paragraph is a box there'],
  ['poi__WordWithAttachments.docx', 'a frame around a paragraph is a box there'],
  ['smartart.docx', 'a diagram is a picture there'],
])

/**
 * Selectors for what counts as an object of each kind on our pages. fewerObjects reads the entries
 * and the keys of this object in the same order. ProseMirror adds separator images of its own for
 * the cursor, which are no pictures of the document.
 */
const OWN_OBJECTS: Record<ObjectKind, string> = {
  pictures: 'img:not(.ProseMirror-separator), svg image',
  equations: 'math',
  charts: '.chart-frame',
  boxes: '.text-box, svg.outline, hr, .diagram',
}

/** Latin letters: those from right to left stand in another order in a PDF. */
const FEWEST_LETTERS = 4

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  await inDocsPage(async page => {
    for (const folder of ['docx', 'public/docx']) {
      for (const name of corpusFiles(folder, /\.docx$/)) {
        if (UNREADABLE.test(name)) continue
        const bytes = readCorpusFile(folder, name)
        // If our side fails, the text of the error stands in for the text of the pages, and the
        // printed words are looked for in that.
        const ours = await shownBy(page, bytes).catch(String)
        // A document that the other program cannot print gives nothing to compare with, so it is
        // passed over without a problem.
        const theirs = await office.print(bytes, 'docx').catch(() => undefined)
        if (!theirs) continue
        // This has to follow shownBy for the same file, since it counts in the document that the
        // page still shows.
        const fewer = await fewerObjects(page, countPrintedObjects(theirs.content))
        if (fewer.length > 0) {
          const reason = OTHER_OBJECTS.get(name)
          console.log(`  ${name}: ${fewer.join(', ')}${reason ? `, ${reason}` : ''}`)
          // Known differences are printed above but do not fail the run.
          if (!reason) problems.push(`${name} has ${fewer.join(', ')}`)
        }
        // Each word counts once, however often it is printed. Spaces within a word are taken out,
        // as they are from our text.
        const words = new Set(printedWords(theirs.pdf).flatMap(one => one.words.map(({ text }) => withoutSpace(text))))
        // Looks for each word as a part of our text, which has no spaces: "lease" is also found in
        // "release". Short words would be found by chance too easily, so they are left out.
        const missing = [...words].filter(
          word => word.length >= FEWEST_LETTERS && /^\p{Script=Latin}+$/u.test(word) && !ours.includes(word.toLowerCase()),
        )
        if (missing.length === 0) continue
        const reason = REASONS.get(name)
        console.log(
          `  ${name}: ${missing.length} of ${words.size} words are missing${reason ? `, ${reason}` : ''}: ${missing.slice(0, 8).join(' ')}`,
        )
        // One word stands for all that are missing; the line printed above shows up to eight.
        if (!reason) problems.push(`${name} lacks "${missing[0]}"`)
      }
    }
  })
  return problems
}

/** In the text of the document that was shown last. What has no size, nobody sees. */
async function fewerObjects(page: Page, wanted: ObjectCounts): Promise<string[]> {
  const shown = await page.evaluate(
    kinds =>
      kinds.map(([, selector]) => {
        // `:is` keeps the list together. Without it, the comma in 'img, svg image' would end the
        // first selector, and the second would match outside the document's text, too.
        const elements = [...document.querySelectorAll(`[data-part="text"] :is(${selector})`)]
        return elements.map(element => element.getBoundingClientRect()).filter(({ width, height }) => width > 0 && height > 0).length
      }),
    Object.entries(OWN_OBJECTS),
  )
  // Having more objects than the other program is no problem. With two pictures wanted and one
  // shown, the result is "1 of 2 pictures".
  return (Object.keys(OWN_OBJECTS) as ObjectKind[]).flatMap((kind, index) =>
    shown[index]! < wanted[kind] ? [`${shown[index]} of ${wanted[kind]} ${kind}`] : [],
  )
}

/**
 * Shows the document, makes its printed pages and returns their text in the form in which words
 * are looked up: without spaces or soft hyphens, in lower case.
 */
async function shownBy(page: Page, bytes: Uint8Array): Promise<string> {
  const text = await page.evaluate(async file => {
    const { editor } = await globalThis.showAllPages(file)
    const printed = new DOMParser().parseFromString(await globalThis.printedPages(editor), 'text/html')
    // The content of style elements is part of textContent, so their rules would count as words of
    // the document.
    for (const style of printed.querySelectorAll('style')) style.remove()
    // Markers stand in an attribute, which textContent leaves out. They are added at the end, so
    // their place in the text is lost, which does not matter for a search by word.
    const numbers = Array.from(printed.querySelectorAll<HTMLElement>('[data-marker]'), ({ dataset }) => dataset.marker)
    return printed.documentElement.textContent + numbers.join(' ')
  }, Buffer.from(bytes).toString('base64'))
  // A soft hyphen within a word would keep it from being found.
  return withoutSpace(text).replaceAll('\u00ad', '').toLowerCase()
}
