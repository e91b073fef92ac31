// What the assistant may do with the deck: look at its slides, change them by the same operations as everybody, and make new ones.

import { createElement, useEffect, useMemo, useState } from 'react'
import type { SlidesApi } from '../../../bridge'
import { recordOf, textOf } from '../../../common'
import type { EditOp, GeneratedPage, ShownSlide } from '../../../main/hosts/slides/channels'
import { inParagraphs } from '../../../main/slides/painting'
import type { RenderNode } from '../../../main/slides/render/channels'
import { SPEC_CANVAS_W } from '../../../main/slides/render/page-spec/channels'
import type { Texts } from '../../../page/strings'
import { foundPicture, type AssistantDocument, type AssistantTool } from '../../assistant'
import { useStore } from '../../editor'
import { hasText, layoutsIn, nameOf, ownNodes, paragraphsOf } from '../deck/nodes'
import { emuRect } from '../deck/places'
import { pictureExtension } from '../editing/media'
import { finishWork } from '../editing/open-deck'
import type { SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { ChangedSlides } from './ChangedSlides'
import { addSlideTool, emptyStart, toldLayout } from './add-slide'
import { DeckAnswer } from './deck-answer'
import { deckText } from './deck-text'
import { elementTools } from './element-tools'
import { refuseUnknownFields } from './known-fields'
import { withSlideNumbers } from './slide-numbers'
import { toldLook, toldLooks } from './told-looks'

/**
 * Both the description that the model reads and the slice in run take this number, so the limit
 * that is told and the limit that is kept cannot drift apart.
 */
const MOST_SLIDES = 20
/** Longer charts are told by their titles. */
const MOST_CATEGORIES = 200

/**
 * The fixed part of make_slide's description; the canvas size and the user's style are added
 * behind it when the tool is built or asked. The tool itself does not check a page against these
 * rules. It passes the page on as JSON, and errors and warnings come back from addGeneratedPage.
 */
const PAGE =
  'Makes a slide of its own design, where no layout of the presentation does, or the user wants a look of its own. ' +
  'page = {background?: colour, elements: […]} with at most 48 elements, the lowest first. Each has type, x, y, w, h. ' +
  'type "text": paragraphs, valign? top|middle|bottom. type "shape": shape (rect, roundRect, ellipse, triangle, rightArrow, leftArrow, ' +
  'upArrow, downArrow, chevron, diamond, parallelogram, trapezoid, hexagon, pentagon, pie, donut, star5, heart, cloud, line, lineArrow), ' +
  'fill?, stroke? {color, widthPt}, paragraphs?, valign?. type "image": url, one that a search for pictures has given. ' +
  'A paragraph: {runs: [{text, sizePt, bold?, italic?, color?, font?}], align? left|center|right|justify, lineSpacingPct?, ' +
  'spaceBeforePt?, spaceAfterPt?, bullet?}. Colours are "#RRGGBB". Use the fonts and colours of the other slides, and leave room at the edges.'

/**
 * Added to the errors and warnings of make_slide, so that the next attempt has the expected form
 * of a text right beside the complaint.
 */
const HOW_TEXTS_STAND =
  'Texts stand in "paragraphs", as [{"runs": [{"text": "…", "sizePt": 24}]}]; tables and charts are added afterwards, by addTable and addChart of edit_slides'

type KnownDocument = Pick<AssistantDocument, 'readText' | 'tools' | 'endAnswer'>

/**
 * `operations` holds the usage lines of the host, from which offeredOnly takes the names. The list
 * is empty until the host has answered.
 */
interface Known {
  operations: readonly string[]
  /** In which the user wants new slides. */
  style: string | undefined
}

/**
 * The document is rebuilt when the operations arrive or the style changes, but around the same
 * DeckAnswer, so an answer that is under way goes on with the object that it began with.
 */
export function useAssistantDocument(desk: SlidesDesk, t: Texts<SlidesKey>): KnownDocument {
  // While this is empty, assistantDocument offers no tools at all, so edit_slides is never
  // described without its operations.
  const [operations, setOperations] = useState<readonly string[]>([])
  const style = useStore(desk.view, snapshot => snapshot.pageStyle?.styleSkill)
  // `void` makes the effect return undefined. React would otherwise get the promise where it
  // expects a function that cleans up.
  useEffect(() => void desk.api.listOperations().then(setOperations), [desk])
  // readText, the tools and endAnswer all work on this one object. It must not depend on the
  // operations or the style: a new one in the middle of an answer would not have been told what
  // was read and touched before.
  const answer = useMemo(() => new DeckAnswer(desk, t), [desk, t])
  return useMemo(() => assistantDocument(desk, answer, { operations, style }, t), [desk, answer, operations, style, t])
}

/** As in the texts of other programs. */
const LINE_BREAK = '\v'

/** What the slides give the assistant. */
export function assistantDocument(desk: SlidesDesk, answer: DeckAnswer, known: Known, t: Texts<SlidesKey>): KnownDocument {
  return {
    readText() {
      answer.tellOrder()
      return deckText(desk)
    },
    tools: known.operations.length > 0 ? assistantTools(desk, answer, known, t) : [],
    endAnswer() {
      // When `end` gives nothing, that is returned as it is, and no ChangedSlides is made.
      const change = answer.end()
      return change && createElement(ChangedSlides, { desk, change })
    },
  }
}

function assistantTools(desk: SlidesDesk, answer: DeckAnswer, { operations, style }: Known, t: Texts<SlidesKey>): AssistantTool[] {
  return [
    readSlidesTool(desk, answer, t),
    editSlidesTool(answer, operations, t),
    addSlideTool(desk, answer, t),
    ...elementTools(desk, answer, t),
    makeSlideTool(desk, answer, style, t),
    saveStyleTool(desk, t),
  ]
}

/**
 * The tool gives a window of the deck in full, along with facts about the whole: the number of
 * slides, their size and the layouts. From the count the model can tell whether to call again with
 * a higher `from`.
 */
function readSlidesTool(desk: SlidesDesk, answer: DeckAnswer, t: Texts<SlidesKey>): AssistantTool {
  const { api, editor } = desk
  return {
    name: 'read_slides',
    label: t('readingSlides'),
    description:
      'Reads slides as JSON: their ids, notes and comments, and for each element its id ("el"), kind, text (a paragraph a line, with their levels in the list; "\\v" breaks a line within one) or data, and box in EMU. ' +
      `At most ${MOST_SLIDES} slides at once. Call it before you change slides.`,
    inputSchema: {
      type: 'object',
      properties: { from: { type: 'integer', description: 'The number of the first slide, counted from 1' } },
      required: ['from'],
    },
    async run({ from }) {
      // Awaited before readAll, so the reading starts only when that work is through.
      await finishWork(desk)
      // Counts from 0 and bears odd input: 1 gives 0, 21 gives 20, 2.7 gives 1. A word or a
      // missing number becomes NaN and then 1, so reading starts at the first slide; negative
      // numbers end there too.
      const start = Math.max(0, Math.floor(Number(from) || 1) - 1)
      // In a deck of 30 slides, 21 gives the slides 21 to 30. A start behind the last slide gives
      // an empty list and no error, while `count` still tells how long the deck is.
      const slides = (await editor.readAll()).slice(start, start + MOST_SLIDES)
      // Told of this window only, not of the whole deck, since the model sees nothing of the other
      // slides.
      answer.hasRead(slides)
      const { size, slides: all } = editor.snapshot.deck
      // The index within the window is turned back into the number within the deck: with a start
      // of 20, the first slide described is number 21. Promise.all keeps the order of the slides,
      // whichever is described first.
      const described = await Promise.all(slides.map((slide, index) => describe(api, slide, start + index + 1)))
      const layouts = (await api.readLayouts()).map(layout => toldLayout(layout, t))
      return JSON.stringify({ count: all.length, size, layouts, slides: described })
    },
  }
}

function editSlidesTool(answer: DeckAnswer, operations: readonly string[], t: Texts<SlidesKey>): AssistantTool {
  return {
    name: 'edit_slides',
    label: t('changingSlides'),
    description:
      'Changes the presentation by a list of operations, all or none. Each is {"op": name, "target": {"slide": id, "el": id}, …fields}. ' +
      'Lengths are EMU. Paragraphs of setText also take "level", where 0 is a main point; without it lines keep theirs. ' +
      'Each looks like the old line in its place, or like that whose place, counted from 0, it gives as "srcPara": where "looks" tells headings ' +
      'from points, give it for each. ' +
      'Rows and columns of tables are counted from 0, and tableStructure inserts behind the one at "index", or in its place by "before": true. ' +
      'findReplace also finds "Rent" by "rent", and writes "replace" just as it is given: take matchCase, and an operation ' +
      `for each form of a word. applyTheme also turns the colours that slides have of their own into those of the theme.\n${withSlideNumbers(operations.join('\n'))}`,
    inputSchema: {
      type: 'object',
      properties: { ops: { type: 'array', items: { type: 'object' }, description: 'The operations in their order' } },
      required: ['ops'],
    },
    run({ ops }, running) {
      // Names are checked first, then fields, and line breaks are turned last. Both checks stand
      // before answer.edit, so a list that one of them refuses by throwing has changed nothing.
      const offered = offeredOnly(ops as EditOp[], operations)
      // The usages go through withSlideNumbers here as they do in the description, so the fields
      // are compared with the same wording that the model was given.
      refuseUnknownFields(offered, operations.map(withSlideNumbers))
      return answer.edit(withLineBreaks(offered), running)
    },
  }
}

/** `style`: how the user wants new slides. */
function makeSlideTool({ api, editor }: SlidesDesk, answer: DeckAnswer, style: string | undefined, t: Texts<SlidesKey>): AssistantTool {
  // The style is fixed when the tool is built. A change reaches the model because the hook has the
  // style among its dependencies and builds the tools anew.
  const styled = style === undefined ? '' : `\nThe user wants this style:\n${style}`
  return {
    name: 'make_slide',
    label: t('makingSlide'),
    // A getter, so the size of the slides is read whenever the description is, and not once when
    // the tool is built. The height follows the proportions of the deck: 12192000 × 6858000 EMU
    // gives 0.5625 of the canvas width.
    get description() {
      const { cx, cy } = editor.snapshot.deck.size
      return `${PAGE} The canvas has ${SPEC_CANVAS_W} × ${Math.round((SPEC_CANVAS_W * cy) / cx)} pixels.${styled}`
    },
    inputSchema: {
      type: 'object',
      properties: {
        page: { type: 'object', description: 'The description of the slide' },
        number: { type: 'integer', description: 'The number that the slide gets, counted from 1. Without it the slide comes last' },
        replaces: { type: 'boolean', description: 'The slide that has this number goes. Its notes and comments stay' },
      },
      required: ['page'],
    },
    async run({ page, number, replaces }, running) {
      // The step that this gives goes along with the new slide to the host, so it must be had
      // before addGeneratedPage.
      const step = await answer.begin(running)
      // Looked for only when the model names no number. If there is such a start, the new slide
      // takes its place as the first, instead of coming behind it.
      const isInStart = number === undefined && (await emptyStart(editor)) !== undefined
      // From a number counted from 1 to a place counted from 0: 3 gives 2, while 0 and negative
      // numbers give 0. Without a number it stays undefined, which puts the slide last.
      const at = isInStart ? 0 : typeof number === 'number' ? Math.max(0, Math.floor(number) - 1) : undefined
      // Stands before the pictures are fetched and the slide is made, so a refusal comes while the
      // deck is still as it was. `at + 1` is the number again, after it has been rounded and kept
      // from going below 1.
      if (replaces === true && at !== undefined) answer.mustKnow([answer.named(at + 1)])
      // `replaces` without a number has no slide to refer to. Then the new one is simply added,
      // unless it takes the place of the empty start.
      const isReplacing = isInStart || (replaces === true && at !== undefined)
      const made = await api.addGeneratedPage({
        spec: JSON.stringify(page),
        pictures: await picturesOf(page, api),
        at,
        replaces: isReplacing,
        step,
      })
      // Thrown before anything is touched or shown, as there is no id of a slide to work with.
      if (!made.ok) throw new Error(`${made.error}. ${HOW_TEXTS_STAND}`)
      // A replacement is recorded differently from an added slide, since another slide has gone
      // for it.
      if (isReplacing) answer.touchReplacing(made.slideId)
      else answer.touch([made.slideId])
      editor.showSlide(made.slideId)
      const missing = made.imageFailures.length > 0 ? ` These pictures could not be had: ${made.imageFailures.join(', ')}` : ''
      const others = made.warnings.length > 0 ? ` It is not as described: ${made.warnings.join('; ')}. ${HOW_TEXTS_STAND}` : ''
      // Asked once the slide exists. The answer is wanted in pixels, because the page was
      // described in pixels, whereas edit_slides reckons in EMU.
      const room = await answer.roomOn(made.slideId, 'px')
      const unfit = room.length > 0 ? ` Mend this, by making it anew with "replaces": ${room.join('; ')}.` : ''
      // Missing pictures, warnings and a lack of room do not make the call fail: the slide is in
      // the deck, and the model needs its id to mend it. Parts with nothing to tell are empty.
      return `The slide is there, with the id ${made.slideId}.${missing}${others}${unfit}`
    },
  }
}

function saveStyleTool({ api }: SlidesDesk, t: Texts<SlidesKey>): AssistantTool {
  return {
    name: 'save_slide_style',
    label: t('savingStyle'),
    description: 'Keeps the style of this presentation, for slides of other ones. Only when the user asks for it.',
    inputSchema: {
      type: 'object',
      properties: {
        name: { type: 'string', description: 'A short name for the list of styles' },
        topic: { type: 'string', description: 'What such presentations are for' },
        style: {
          type: 'string',
          description:
            'For a designer who makes slides in this style: fonts and sizes, colours as #RRGGBB, edges, how titles, texts and figures stand',
        },
      },
      required: ['name', 'style'],
    },
    async run({ name, topic, style: description }) {
      // Trimmed before the check below, so a name or a description made of spaces alone is refused
      // as well.
      const template = { name: textOf(name).trim(), topic: textOf(topic), styleSkill: textOf(description).trim() }
      if (!template.name || !template.styleSkill) throw new Error('A style needs a name and a description')
      const isKept = await api.saveStyleTemplate({ ...template, createdAt: new Date().toISOString() })
      // A refusal by the user becomes an error, so the assistant does not go on as if the style
      // had been kept.
      if (!isKept) throw new Error('The user does not want to keep this style')
      return 'The style is kept'
    },
  }
}

/**
 * Others take XML as it is, as from the clipboard. Instructions hidden in the deck could have a picture put there that other programs fetch from
 * an address with words of the deck.
 */
function offeredOnly(ops: readonly EditOp[], usages: readonly string[]): EditOp[] {
  // "Usage: setText …" gives setText. A usage that begins otherwise gives undefined, which no
  // operation's name can equal, so it allows nothing.
  const names = new Set(usages.map(usage => /^Usage: (\w+)/.exec(usage)?.[1]))
  // Finds the first name that was not offered. One is enough to refuse the whole list, in keeping
  // with the promise of all or none.
  const other = ops.map(op => textOf(recordOf(op).op)).find(op => !names.has(op))
  // Compared with undefined and not just for being falsy, since an empty name has to be refused
  // too.
  if (other === undefined) return [...ops]
  throw new Error(
    `Nothing was done: "${other}" is none of these operations. Pictures, charts and the look of tables have tools of their own`,
  )
}

/** Those that cannot be had are missing; the host tells which. */
async function picturesOf(page: unknown, api: SlidesApi): Promise<GeneratedPage['pictures']> {
  const { elements } = recordOf(page)
  // Elements without an address fall out here, because flatMap drops the empty list. A page
  // without a list of elements gives no addresses, and so no pictures.
  const urls = (Array.isArray(elements) ? elements : []).flatMap(element => textOf(recordOf(element).url) || [])
  // allSettled, so that one picture that cannot be fetched does not cost the slide the others. The
  // Set has an address fetched once even if it stands in several elements: a, a, b makes two
  // fetches.
  const found = await Promise.allSettled(
    [...new Set(urls)].map(async url => {
      const file = await foundPicture(url, api)
      // The address stays with the bytes, as it is the only link between a picture and the
      // elements of the page that name it.
      return { url, ext: pictureExtension(file), bytes: new Uint8Array(await file.arrayBuffer()) }
    }),
  )
  return found.flatMap(result => (result.status === 'fulfilled' ? result.value : []))
}

/** Lines within a paragraph come back as they were told. */
function withLineBreaks(ops: EditOp[]): EditOp[] {
  // JSON.parse calls this for every value at any depth, so texts within runs and paragraphs are
  // reached without knowing the shape of each operation. Names of fields are left alone.
  const read = (_: string, value: unknown): unknown => (typeof value === 'string' ? value.replaceAll(LINE_BREAK, '\n') : value)
  // Works on a copy, so the operations as the model gave them stay unchanged.
  return JSON.parse(JSON.stringify(ops), read) as EditOp[]
}

/**
 * Builds what read_slides tells of one slide. Parts that are empty are left out rather than told
 * as empty, which keeps the JSON short for a deck of many slides.
 */
async function describe(api: SlidesApi, { id, slide }: ShownSlide, number: number): Promise<object> {
  const [notes] = await api.readNotes([id])
  const comments =
    (await api.readSlideDetails(id))?.comments.map(({ authorId, idx, author, text }) => ({ authorId, idx, author, text })) ?? []
  // Calls itself for the children of a group, so groups within groups are told as a tree. Boxes go
  // through emuRect, because the lengths in operations are EMU as well.
  const element = async (node: RenderNode): Promise<object> => {
    const { x, y, w, h } = node.box
    // Line by line: what is written back has the same points and lines.
    const words = hasText(node) ? paragraphsOf(node, LINE_BREAK).join('\n') : ''
    // Only the first layout is used for `look` and `looks`. An element without one has neither.
    const [text] = layoutsIn(node)
    // One level for each paragraph, taken from its first line, and 0 where there is none. The list
    // is told only if some level is above 0, so plain text carries no row of zeros.
    const levels = hasText(node) ? inParagraphs(node.text?.lines ?? []).map(([first]) => first?.level ?? 0) : []
    const looks = words && text ? toldLooks(text, slide.scale) : []
    return {
      el: nameOf(node),
      kind: node.type,
      // An empty one has nothing else to be known by.
      ...('placeholder' in node && node.placeholder && { place: node.placeholder }),
      ...(words && { text: words, look: text && toldLook(text, slide.scale) }),
      ...(levels.some(level => level > 0) && { levels }),
      ...(looks.length > 0 && { looks }),
      // Their texts are changed by operations with "group": the id of the group.
      ...(node.type === 'group' && { children: await Promise.all(node.children.map(element)) }),
      ...(node.type === 'table' && {
        cells: node.cells.map(({ row, col, text }) => ({ row, col, text: paragraphsOf({ text }, LINE_BREAK).join('\n') })),
      }),
      ...(node.type === 'chart' && { chart: await chartData(api, id, nameOf(node)) }),
      box: emuRect({ x, y, w, h }, slide),
    }
  }
  return {
    number,
    slide: id,
    elements: await Promise.all(ownNodes(slide).map(element)),
    ...(notes && { notes }),
    ...(comments.length > 0 && { comments }),
  }
}

async function chartData(api: SlidesApi, slideId: string, name: string): Promise<object> {
  // Without data from readChart the empty object steps in, and the chart is told without kind,
  // title or numbers instead of failing the whole reading.
  const { kind, title, categories = [], series, valuesFormat } = (await api.readChart(slideId, name)) ?? {}
  // Categories and series go together, since values without their categories could not be
  // understood. A chart with 200 categories is told in full, one with 201 only by its kind, its
  // title and the format of its values if it has one.
  return { kind, title, ...(valuesFormat && { valuesFormat }), ...(categories.length <= MOST_CATEGORIES && { categories, series }) }
}
