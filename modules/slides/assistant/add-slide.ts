// New slides on the deck's own layouts. Their titles and texts stand in the places that these have for them: so the outline, another layout
// and a screen reader find them.

import { textOf } from '../../../common'
import type { EditOp, OfferedLayout } from '../../../main/hosts/slides/channels'
import type { Texts } from '../../../page/strings'
import type { AssistantTool } from '../../assistant'
import { fullLayoutName } from '../deck/layout-names'
import { isBlank, isUnfilled, nameOf, ownNodes } from '../deck/nodes'
import type { DeckEditor } from '../deck/deck-editor'
import type { SlidesDesk } from '../desk/desk'
import type { SlidesKey } from '../strings'
import type { DeckAnswer } from './deck-answer'

type Place = OfferedLayout['placeholders'][number]

/** Others hold charts, tables and the like. */
const TEXTS: ReadonlySet<string> = new Set(['subTitle', 'body', 'obj', ''])
const MARKED = /^[-*•]\s+/
const NUMBERED = /^\d+[.)]\s+/
/** More are points, which belong to no title slide. */
const MOST_SUBTITLE_LINES = 2
/** What models and people write before a point below another. */
const INDENT = /^(?:\t| {2,4})/

export function addSlideTool({ api, editor }: SlidesDesk, answer: DeckAnswer, t: Texts<SlidesKey>): AssistantTool {
  return {
    name: 'add_slide',
    label: t('makingSlide'),
    description:
      'Adds a slide on a layout of the presentation, in its look and with a real title: the usual way to a new slide. Tables and charts are added ' +
      'to it afterwards, by addTable and addChart of edit_slides: the answer tells where there is room. ' +
      'A slide that goes on with another looks more like it when that is copied by duplicateSlide, and gets other texts.',
    inputSchema: {
      type: 'object',
      properties: {
        title: { type: 'string' },
        text: {
          type: 'string',
          description: 'Each line is a point. One that begins with a tab stands below the one before',
        },
        more: {
          type: 'array',
          items: { type: 'string' },
          description: 'Only for a layout with several texts, such as two columns: the second and further ones, in their order',
        },
        layout: {
          type: 'string',
          description: 'Its name, as read_slides tells it. Without it the first slide is a title slide, and others have a title and a text',
        },
        number: { type: 'integer', description: 'The number that the slide gets, counted from 1. Without it the slide comes last' },
      },
      required: ['title'],
    },
    async run({ title, text, more, layout: wanted, number }, running) {
      const step = await answer.begin(running)
      const carryOut = async (ops: EditOp[]): Promise<void> => {
        const { failures } = await editor.edit(ops, step)
        if (failures) throw new Error(failures.map(({ error }) => error).join('\n'))
      }
      const before = editor.snapshot.deck.slides.map(({ id }) => id)
      const start = await emptyStart(editor)
      const at = typeof number === 'number' ? Math.min(before.length, Math.max(0, Math.floor(number) - 1)) : before.length
      const neighbour = before[Math.max(0, at - 1)]
      const given = [textOf(title), ...textsIn(text, more)]
      const layouts = await api.readLayouts()
      const beside = neighbour === undefined || start !== undefined ? undefined : await api.readSlideDetails(neighbour)
      const layout = textOf(wanted).trim()
        ? namedLayout(layouts, textOf(wanted), t)
        : usualLayout(
            layouts,
            layouts.find(({ path }) => path === beside?.layoutPath),
            given,
          )
      const words = wordsByPlace(layout, given, t)

      await carryOut([
        { op: 'addSlideWithLayout', layoutPath: layout.path, ...(neighbour !== undefined && { target: { slide: neighbour } }) },
        ...(start !== undefined ? [{ op: 'deleteSlide', target: { slide: start } }] : []),
        ...(start === undefined && at === 0 && before.length > 0 ? [{ op: 'moveSlide', target: { slide: 1 }, to: 0 }] : []),
      ])
      const id = editor.snapshot.deck.slides.find(slide => !before.includes(slide.id))!.id
      if (start === undefined) answer.touch([id])
      else answer.touchReplacing(id)
      editor.showSlide(id)
      // The user may look at another one by then.
      const { slide } = (await editor.readSlide(id))!
      // What stays empty would ask the user to write there.
      const places = ownNodes(slide).filter(isUnfilled)
      await carryOut(
        places.map((node, index): EditOp => {
          const target = { slide: id, el: nameOf(node) }
          const text = words[index]
          return text ? { op: 'setText', target, paragraphs: paragraphsOf(text) } : { op: 'deleteElement', target }
        }),
      )
      // Below a title that stands alone there is as much as the usual layout has there.
      const usual = layouts.find(({ layoutType, master }) => layoutType === 'obj' && master === layout.master)
      const empty = layout.placeholders.filter((_, index) => !words[index])
      const free = given.length === 1 && empty.length === 0 ? (usual?.placeholders.filter(isText) ?? []) : empty
      const room = free.map(({ x, y, cx, cy }) => ({ x, y, cx, cy }))
      const unfit = await answer.roomOn(id, 'EMU')
      return JSON.stringify({ slide: id, ...(room.length > 0 && { room }), ...(unfit.length > 0 && { mendThese: unfit }) })
    },
  }
}

/** The empty slide with which a deck begins. It gives way to the first one that is made. */
export async function emptyStart(editor: DeckEditor): Promise<string | undefined> {
  if (editor.snapshot.deck.slides.length !== 1) return undefined
  const [only] = await editor.readAll()
  return only && isBlank(only.slide) ? only.id : undefined
}

/** What the texts of a layout are for, in their order. */
export function toldLayout(layout: OfferedLayout, t: Texts<SlidesKey>): object {
  return {
    name: fullLayoutName(layout, t),
    texts: layout.placeholders.filter(isText).length,
    ...(!layout.placeholders.some(isTitle) && { title: false }),
  }
}

function namedLayout(layouts: readonly OfferedLayout[], wanted: string, t: Texts<SlidesKey>): OfferedLayout {
  const name = wanted.trim().toLowerCase()
  const found = layouts.find(layout => [fullLayoutName(layout, t), layout.name].some(own => own.toLowerCase() === name))
  if (found) return found
  throw new Error(
    `Nothing was done: there is no layout "${wanted}". There are: ${layouts.map(layout => fullLayoutName(layout, t)).join(', ')}`,
  )
}

/** That of the slide before if it has as many texts; else what the type of a layout promises, and then any that has them. */
function usualLayout(layouts: readonly OfferedLayout[], beside: OfferedLayout | undefined, [, ...texts]: readonly string[]): OfferedLayout {
  const own = layouts.filter(({ master }) => master === beside?.master || beside === undefined)
  const hasRoom = ({ placeholders }: OfferedLayout): boolean =>
    placeholders.some(isTitle) && placeholders.filter(isText).length === texts.length
  const isStart = beside === undefined && texts.length < 2 && (texts[0]?.trim().split('\n').length ?? 0) <= MOST_SUBTITLE_LINES
  const types = isStart ? ['title'] : [['titleOnly'], ['obj', 'tx'], ['twoObj']][texts.length]
  const ofType = own.find(({ layoutType }) => types?.includes(layoutType))
  if (isStart && ofType) return ofType
  const found = [
    ...(beside && beside.layoutType !== 'title' && beside.layoutType !== 'secHead' ? [beside] : []),
    ...(ofType ? [ofType] : []),
    ...own,
  ].find(hasRoom)
  if (found) return found
  throw new Error(
    `Nothing was done: no layout has a title and ${texts.length} texts. Give the title alone, and add what else there is by edit_slides`,
  )
}

/** The words for each place of the layout; none for those that hold something else. */
function wordsByPlace(layout: OfferedLayout, [title = '', ...texts]: readonly string[], t: Texts<SlidesKey>): (string | undefined)[] {
  const count = layout.placeholders.filter(isText).length
  const refuse = (fault: string): never => {
    throw new Error(`Nothing was done: the layout "${fullLayoutName(layout, t)}" has ${fault}`)
  }
  if (title.trim() && !layout.placeholders.some(isTitle)) refuse('no title')
  if (texts.length > count) refuse(`room for ${count} texts beside its title, not for ${texts.length}`)
  const rest = [...texts]
  return layout.placeholders.map(place => (isTitle(place) ? title : isText(place) ? rest.shift() : undefined))
}

/** A list of points is meant as one text. */
function textsIn(text: unknown, more: unknown): string[] {
  const first = Array.isArray(text) ? text.map(textOf).join('\n') : textOf(text)
  return [first, ...(Array.isArray(more) ? more.map(textOf) : [textOf(more)])].filter(one => one.trim() !== '')
}

function isTitle({ type }: Place): boolean {
  return type === 'title' || type === 'ctrTitle'
}

function isText({ type }: Place): boolean {
  return TEXTS.has(type)
}

/** The layout brings the bullets. */
function paragraphsOf(text: string): object[] {
  const lines = text.split(/\r?\n/).filter(line => line.trim() !== '')
  const areNumbered = lines.length > 1 && lines.every(line => INDENT.test(line) || NUMBERED.test(line))
  return lines.map(line => {
    const level = /^(?:\t| {2,4})*/.exec(line)![0].replaceAll(/ {2,4}/g, '\t').length
    const words = line.trim().replace(MARKED, '')
    const isNumbered = areNumbered && level === 0
    return {
      runs: [{ text: isNumbered ? words.replace(NUMBERED, '') : words }],
      ...(level > 0 && { level }),
      ...(isNumbered && { bullet: 'number' }),
    }
  })
}
