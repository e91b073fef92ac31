/*
 * Fills form fields with what the model names, and tells it which ones were refused and why. A
 * call reads the fields of all pages and the words printed beside them; fieldCalled then finds the
 * field for each wish and filled turns the wish into a value that the form accepts. Refusals are
 * gathered as NotFilled while the other wishes go on, and the accepted values are written together
 * in one answer.change.
 */
import { searchedText } from '../../../common'
import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import type { AssistantTool } from '../../assistant'
import type { FormField } from '../engine/messages'
import { fillIn } from '../desk/fill-in'
import { arrangedPages } from '../desk/page-operations'
import type { PdfDesk } from '../desk/desk'
import { printedRuns, wordsBeside } from './beside-field'
import type { ToolContext } from './tool-context'

/**
 * Looked up with what searchedText makes of the wish, so the keys have to stand in that form. An
 * empty wish unticks.
 */
const TICKED: Readonly<Record<string, boolean>> = {
  ...Object.fromEntries(['ticked', 'true', 'yes', 'sim', 'x', 'on'].map(word => [word, true])),
  ...Object.fromEntries(['not ticked', 'false', 'no', 'nao', 'off', ''].map(word => [word, false])),
}
const MOST_NAMED = 30

/**
 * Marks a refusal that concerns one field only. Any other error ends the whole call before
 * something is written.
 */
class NotFilled extends Error {}

export function fillFormTool({ answer, desk, t }: ToolContext): AssistantTool {
  return {
    name: 'fill_form',
    label: t('changingDocument'),
    description: 'Fills fields of the form. Only with what the user or his documents have told; leave the others empty. Only he signs.',
    inputSchema: {
      type: 'object',
      properties: {
        fields: {
          type: 'array',
          items: {
            type: 'object',
            properties: {
              field: { type: 'string', description: 'What it is called on its page' },
              value: { type: 'string', description: 'The text, or the choice as it is offered. For a single box "ticked" or "not ticked"' },
            },
            required: ['field', 'value'],
          },
        },
      },
      required: ['fields'],
    },
    async run({ fields: wanted }) {
      const pages = await readPages(desk)
      const fields = pages.flatMap(page => page.fields)
      if (fields.length === 0) throw new Error('This document has no fields that can be filled. The user can write on its pages')
      // These limits are asked for only if a shared field is there, and filled uses them only for
      // a field without a limit of its own.
      const limits = fields.some(({ isShared }) => isShared) ? await desk.api.listFieldLimits() : {}
      const printed = await readPrinted(desk, pages)
      const refused: string[] = []
      const fill = ({ field, value }: { field?: string; value?: string }): PdfFormValue | [] => {
        if (field === undefined || value === undefined) throw new Error('Nothing was filled: "fields" is a list of {"field", "value"}')
        try {
          const called = fieldCalled(fields, field, printed)
          // One entry for each option, in the order in which filled lines up the options. Buttons
          // offering "1" and "2" beside "Home" and "Office" give ["Home", "Office"].
          const beside = called.length > 1 ? called.flatMap(one => one.options.map(() => printed.get(one) ?? '')) : []
          return filled(called, String(value), limits, beside)
        } catch (error) {
          if (!(error instanceof NotFilled)) throw error
          refused.push(error.message)
          // An empty list disappears in flatMap, so a refused wish leaves no gap among the values.
          return []
        }
      }
      const values = (wanted as object[]).flatMap(fill)
      if (values.length === 0) throw new Error(`Nothing was filled: ${refused.join('; ')}`)
      const names = new Set(values.map(({ name }) => name))
      // Fields of one name can stand on several pages, and each of these pages counts as changed.
      const changed = pages.flatMap(({ page, fields: own }) => (own.some(({ name }) => names.has(name)) ? page : []))
      await answer.change(changed, async () => {
        // All values go in within one run, so the user can take them back as one step.
        for (const value of values) await fillIn(desk, value)
      })
      const told = `Filled: ${[...names].map(name => fields.find(field => field.name === name)!.label).join(', ')}`
      return refused.length > 0 ? `${told}\nNot filled: ${refused.join('; ')}` : told
    },
  }
}

/**
 * All boxes or buttons of that name. It may be given with the words that are told beside it, without the forms that it belongs to, or by the
 * words alone.
 */
export function fieldCalled(fields: readonly FormField[], wanted: string, printed?: ReadonlyMap<FormField, string>): FormField[] {
  // Blanks, colons and stars count as one blank and are cut at the ends, so "Name:", "Name *" and
  // "Name" are alike.
  const alike = (text: string): string =>
    searchedText(text)
      .replaceAll(/[\s:*]+/g, ' ')
      .trim()
  const asked = alike(wanted.replace(/ \(beside ".*"\)$/, ''))
  // The order decides: the first way that finds something wins, so a full name goes before a
  // label, and printed words come last. "form.city[0]" is also found as "city[0]".
  const ways: ((field: FormField) => string)[] = [
    ({ name }) => name,
    ({ label }) => label,
    ({ name }) => name.replace(/^.*\./, ''),
    field => printed?.get(field) ?? '',
  ]
  // Each way yields names without doubles, so the buttons of one group count as one find and not
  // as several.
  const called = ways.map(read => [...new Set(fields.flatMap(field => (alike(read(field)) === asked ? field.name : [])))])
  const [name, ...others] = called.find(names => names.length > 0) ?? []
  const known = [...new Set(fields.map(({ label }) => label))].slice(0, MOST_NAMED).join(', ')
  if (name === undefined) throw new NotFilled(`there is no field "${wanted}". There are: ${known}`)
  // Filtered by name again, because perhaps only one button of a group matched by its label or
  // printed words, and filled needs all of them.
  if (others.length === 0) return fields.filter(field => field.name === name)
  throw new NotFilled(`several fields are called "${wanted}". Name them as ${[name, ...others].map(one => `"${one}"`).join(', ')}`)
}

/** Refuses what the user could not fill in himself. `printed`: what stands beside each box or button. */
export function filled(
  [field, ...others]: readonly FormField[],
  wanted: string,
  limits: Readonly<Record<string, number>> = {},
  printed: readonly string[] = [],
): PdfFormValue {
  // The field's own limit goes first; the one from `limits` only stands in where it is undefined.
  const { name, label, kind, isReadOnly, chosen, takesOthers, maxLength = limits[name] } = field!
  const refusal = (why: string): Error => new NotFilled(`"${label}" ${why}`)
  if (kind === 'signature') throw refusal('is a signature, and only the user signs')
  if (isReadOnly) throw refusal('cannot be filled: the form fills it itself')
  if (kind === 'text') {
    if (maxLength !== undefined && wanted.length > maxLength) throw refusal(`takes ${maxLength} letters at most`)
    return { kind, name, value: wanted }
  }
  const offered = [field!, ...others].flatMap(({ options }) => options)
  // Gives the option as the form spells it, so "5 YEARS" becomes "5 years". An exact match goes
  // first, then one by spelling or by the words beside it. Empty words are skipped, or an empty
  // wish would match an option that has nothing printed beside it.
  const optionFor = (text: string): string | undefined =>
    offered.find(option => option === text) ??
    offered.find((option, at) => [option, printed[at] ?? ''].some(one => one !== '' && searchedText(one) === searchedText(text.trim())))
  // Several checkboxes of one name are handled further down, as a choice between their options.
  if (kind === 'checkbox' && others.length === 0) {
    // The comparison binds tighter than `??`: a word from TICKED decides, and otherwise naming the
    // box's own option ticks it. "a dog" is neither and is refused below.
    const isChecked = TICKED[searchedText(wanted.trim())] ?? optionFor(wanted) !== undefined
    if (!isChecked && !(searchedText(wanted.trim()) in TICKED)) throw refusal('is a box: say "ticked" or "not ticked"')
    return { kind, name, checked: isChecked, value: offered[0] ?? '' }
  }
  // Only a field that takes several values is split, and only if the whole wish is no option. So
  // an option that contains a comma itself stays in one piece.
  const choices = chosen && optionFor(wanted) === undefined ? wanted.split(/\s*[,;]\s*/) : [wanted]
  const values = choices.map(choice => optionFor(choice) ?? choice)
  // An empty value always passes, since it clears the field.
  const isOffered = values.every(value => value === '' || offered.includes(value))
  if (!isOffered && !takesOthers)
    throw refusal(
      `takes one of these: ${offered.map((option, at) => option + (printed[at] ? ` (beside "${printed[at]}")` : '')).join(', ')}`,
    )
  // An empty wish unticks the group, but the value still has to name an option, so the first one
  // is sent.
  if (kind === 'checkbox') return { kind, name, checked: values[0] !== '', value: values[0] || offered[0]! }
  // Empty parts are dropped: "Mo," gives only "Mo", and an empty wish leaves nothing chosen.
  if (chosen) return { kind: 'choice', name, values: values.filter(Boolean) }
  return { kind, name, value: values[0]! }
}

/**
 * `page` is the page itself, as arrangedPages gives it, and not its number in the present order.
 * The reader and answer.change are given the same one.
 */
interface FormPage {
  page: number
  fields: readonly FormField[]
}

function readPages(desk: PdfDesk): Promise<FormPage[]> {
  const read = async ({ page }: { page: number }): Promise<FormPage> => {
    return { page, fields: await desk.reader.ask<'readFields'>({ do: 'readFields', page }, 2) }
  }
  // The pages are read at once, but the results keep the document's order. If one read fails, the
  // whole call fails.
  return Promise.all(arrangedPages(desk).map(read))
}

/** What stands beside each field. A group may offer nothing but numbers, and names may say nothing. */
async function readPrinted({ texts }: PdfDesk, pages: readonly FormPage[]): Promise<Map<FormField, string>> {
  const read = async ({ page, fields }: FormPage): Promise<[FormField, string][]> => {
    // The text of a page without fields is not read, as nobody would ask for it.
    const runs = fields.length > 0 ? printedRuns(await texts.read(page)) : []
    return fields.map(field => [field, wordsBeside(field, runs, fields)])
  }
  // The keys are the field objects themselves, which keeps buttons of one name apart. A lookup
  // therefore needs the very objects that readPages returned.
  return new Map((await Promise.all(pages.map(read))).flat())
}
