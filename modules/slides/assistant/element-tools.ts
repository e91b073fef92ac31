// Changes that take more than a model can write into an operation: pictures, which it knows by their addresses, and the looks of charts
// and tables. Refused operations name these tools.

import type { EditOp } from '../../../main/hosts/slides/channels'
import type { Texts } from '../../../page/strings'
import { foundPicture, type AssistantTool } from '../../assistant'
import { dataUrlOf } from '../../clipboard'
import { pictureExtension } from '../editing/media'
import type { SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import type { DeckAnswer } from './deck-answer'
import { unknownField } from './known-fields'

const TEXT = { type: 'string' }
const OBJECT = { type: 'object' }
const PICTURE = { url: { ...TEXT, description: 'An address that a search for pictures has given' } }
const ELEMENT = { slide: TEXT, el: TEXT }

/**
 * The model reads this as the description of `patch`, and `refuseUnknown` checks the patch against
 * the same text. A new field has to be written here to be both known and accepted.
 */
const CHART =
  'Only what is to change: {kind?, barDir?: "col"|"bar", title?, categories?: […], series?: [{name, values: […], ' +
  'areShares?: true where 0.4 is shown as 40 %, false where amounts take the place of such values, ' +
  'typedFormat?: \'#,##0 "€"\' where they are of other money than "valuesFormat" tells}], ' +
  'legendPos?: "b"|"l"|"r"|"t"|"none", dataLabels?, gridlines?, catAxisTitle?, valAxisTitle?, gapWidthPct?, switchRowCol?, ' +
  'colorScheme?: ["#RRGGBB", …]}'
/**
 * Serves twice as well: as the description of `edit` and as the list it is checked against.
 */
const TABLE_STYLE =
  'Only what is to change: {firstRow?, lastRow?, firstCol?, lastCol?, bandRow?, bandCol?, shadingColor?: "#RRGGBB"|"none", ' +
  'borderPreset?: "all"|"none", borderColor?, borderWidthEmu?, cells?: [{row, col}]}'
/**
 * Told to the model only as a description; no name is checked against it here.
 */
const STYLE_NAMES = 'none, lightGrid, zebraBlue, zebraGray, headerDarkBlue, headerOrange, noBorder, fullBorder'

/**
 * A tool in short form: it builds one operation and does not touch the deck. `elementTools` adds
 * the schema and hands the operation to the answer.
 */
interface ElementTool {
  name: string
  label: SlidesKey
  description: string
  /** All that are not in `optional` have to be there. */
  properties: Record<string, object>
  optional?: readonly string[]
  /**
   * May throw, and then the call ends before `answer.edit` is reached.
   */
  op: (input: Record<string, unknown>) => EditOp | Promise<EditOp>
}

export function elementTools({ api }: SlidesDesk, answer: DeckAnswer, t: Texts<SlidesKey>): AssistantTool[] {
  // The model gives just an address; the bytes are fetched here and travel within the operation as
  // a data URL.
  const picture = async ({ url }: Record<string, unknown>): Promise<{ bytes: string; ext: string }> => {
    const file = await foundPicture(String(url), api)
    return { bytes: await dataUrlOf(file), ext: pictureExtension(file) }
  }
  const tools: ElementTool[] = [
    {
      name: 'insert_web_image',
      label: 'addingPicture',
      description: 'Puts a picture onto a slide. It is cut to the shape of its box, {x, y, cx, cy} in EMU.',
      properties: { slide: TEXT, ...PICTURE, box: OBJECT },
      // The box of the model becomes `offset`, and `covers` goes with the cutting that the
      // description promises. Bytes and extension lie directly in the operation.
      op: async input => ({ op: 'addPicture', target: { slide: input.slide }, offset: input.box, covers: true, ...(await picture(input)) }),
    },
    {
      name: 'replace_image',
      label: 'addingPicture',
      description: 'Puts another picture into the place of one.',
      properties: { ...ELEMENT, ...PICTURE },
      op: async input => ({ op: 'replacePicture', target: targetOf(input), ...(await picture(input)) }),
    },
    {
      name: 'set_slide_background',
      label: 'addingPicture',
      description: 'Fills the background of a slide with a picture.',
      properties: { slide: TEXT, ...PICTURE },
      // Here the picture lies under `source`, unlike in the two operations above.
      op: async input => ({ op: 'setBackground', target: { slide: input.slide }, kind: 'image', source: await picture(input) }),
    },
    {
      name: 'edit_chart',
      label: 'changingSlides',
      description: 'Changes the data and the look of a chart.',
      properties: { ...ELEMENT, patch: { ...OBJECT, description: CHART } },
      async op(input) {
        // Comes first, so that a misspelt field is named before the chart is read.
        refuseUnknown(input.patch, CHART)
        const { slide, el, patch } = input as { slide: string; el: string; patch: { kind?: string; categories?: unknown } }
        // The kind that the chart is to have decides, so the chart is read only if the patch names
        // none. If no chart is found, the kind stays undefined and the check below is passed over.
        const kind = patch.kind ?? (await api.readChart(slide, el))?.kind
        // They would be left out without a word.
        if (kind === 'scatter' && Array.isArray(patch.categories) && patch.categories.some(one => !Number.isFinite(Number(one)))) {
          // One category that is no number is enough: "4.5" passes, "Ana" does not. The message
          // names the way out, so that the model can call again with another kind.
          throw new Error('Nothing was done: the "categories" of a scatter chart are numbers. For names take another "kind", such as "bar"')
        }
        return { op: 'setChart', target: targetOf(input), patch }
      },
    },
    {
      name: 'edit_table_style',
      label: 'changingSlides',
      description: 'Changes the look of a table: by the name of a style, or bit by bit.',
      properties: { ...ELEMENT, styleName: { ...TEXT, description: STYLE_NAMES }, edit: { ...OBJECT, description: TABLE_STYLE } },
      optional: ['styleName', 'edit'],
      // Either field may be missing and is then handed on as undefined.
      op(input) {
        refuseUnknown(input.edit, TABLE_STYLE)
        return { op: 'setTableStyle', target: targetOf(input), styleName: input.styleName, edit: input.edit }
      },
    },
  ]
  // What is required follows from `properties`: of slide, el, styleName and edit, the table tool
  // requires the first two, since the others are in its `optional`. A new property is therefore
  // required unless it is listed there.
  return tools.map(({ name, label, description, properties, optional = [], op }) => ({
    name,
    label: t(label),
    description,
    inputSchema: { type: 'object', properties, required: Object.keys(properties).filter(property => !optional.includes(property)) },
    // The operation is finished before `answer.edit` begins, so a picture is fetched before this
    // call waits for the user or reserves the deck. From there it goes the way of any other edit,
    // with the same refusal of slides that the user has changed.
    run: async (input, running) => answer.edit([await op(input)], running),
  }))
}

/**
 * The whole usage follows the unknown name, so the model can correct its call without asking.
 */
function refuseUnknown(fields: unknown, usage: string): void {
  const unknown = unknownField(fields, usage)
  if (unknown !== undefined) throw new Error(`Nothing was done: there is no "${unknown}". ${usage}`)
}

/**
 * Takes just these two, so that an address or a patch does not slip into the target.
 */
function targetOf({ slide, el }: Record<string, unknown>): object {
  return { slide, el }
}
