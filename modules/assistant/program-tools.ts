// What the model may have the program do besides reading: searching, pictures, and documents for what it writes.

import type { AssistantApi } from '../../bridge'
import { fileNameOf } from '../../common'
import type { Texts } from '../../page/strings'
import { dataUrlOf } from '../clipboard'
import { documentHtml } from './answer-html'
import type { AssistantDocument, AssistantTool } from './document-tools'
import { foundPicture } from './found-picture'
import type { AssistantKey } from './strings'

/**
 * Builds the tools of one answer from what the caller offers: the searches and the making of
 * documents are there in every case, drawing needs `canDraw`, and inserting needs a document that
 * has `insertPicture`. Each tool turns the model's untyped arguments into strings or checked
 * values, calls the bridge and gives back text; failures leave as thrown errors. The text of a
 * document gathers in a map over several calls until its last part is there. Then `handOver` turns
 * it into HTML where the type needs that, puts the pictures into it and has the program create it.
 */
export interface ProgramToolOptions {
  api: AssistantApi
  document: AssistantDocument
  /** A model for pictures is at hand. */
  canDraw: boolean
  t: Texts<AssistantKey>
}

/** In one answer. Each opens a tab, and a computer has memory for some dozens. */
const MOST_DOCUMENTS = 5
/**
 * Thrown for the sixth finished text, before `handOver` is called, so that "Nothing was done" is
 * true.
 */
const ENOUGH_DOCUMENTS = `Nothing was done: this answer has made ${MOST_DOCUMENTS} documents. Ask the user whether he wants more.`

const LEAVES_MACHINE = 'Never put names or facts of the document into your wish: it leaves the user’s machine.'

/** These tools serve one answer. */
export function programTools({ api, document, canDraw, t }: ProgramToolOptions): AssistantTool[] {
  // Taken out once, so that the check which puts the tool on the list also covers the call within
  // its `run`. It is called without its object as `this`.
  const { insertPicture } = document
  /** By title: a document may be longer than an answer. */
  const beginnings = new Map<string, string>()
  // Goes up before `handOver` starts, so an attempt that fails counts as well.
  let madeDocuments = 0
  // A tool whose condition does not hold stands here as false or undefined, and the filter at the
  // end drops it.
  const tools: (AssistantTool | false | undefined)[] = [
    {
      name: 'web_search',
      label: t('searchingWeb'),
      description: `Searches the web. ${LEAVES_MACHINE}`,
      inputSchema: textArguments({ query: '' }),
      run: async ({ query }) => JSON.stringify(await api.searchWeb(String(query))),
    },
    {
      name: 'create_document',
      label: t('makingDocument'),
      description:
        'Hands a text or a table over as a new document. Use it when the user wants a letter, a contract, a list of figures or another text to go on working with, and answer in the conversation otherwise. "docx" opens in a new tab, where it can be edited and saved; the others become files. "xlsx" is for tables.',
      inputSchema: {
        type: 'object',
        properties: {
          type: { type: 'string', enum: ['docx', 'pdf', 'md', 'xlsx', 'csv'] },
          title: { type: 'string', description: 'The title, which becomes the name of the file' },
          content: {
            type: 'string',
            description:
              'The text. Markdown for "md". Rows of fields with commas between them for "xlsx" and "csv", with plain numbers, dates as 2026-03-31 and no formulas; in "xlsx" an apostrophe keeps the number of a clause as it is written, "\'2.10". Else HTML: headings, paragraphs, lists, tables, bold, italic, underline. Pictures only by addresses that find_pictures has given',
          },
          goes_on: {
            type: 'boolean',
            description: 'Give more than 2,000 words in several calls with the same title; true in each but the last',
          },
          tracked: { type: 'boolean', description: 'For "docx": true when what is changed in it from now on shall be tracked' },
        },
        required: ['type', 'title', 'content'],
      },
      // Sent as "a" with `goes_on` and then as "b" without it, a title stores "a" in the first
      // call; the second joins "ab", clears the entry and hands it over. The titles must be equal
      // to the letter, or each starts a text of its own.
      run: async ({ type, title, content, goes_on: goesOn, tracked }) => {
        const name = String(title)
        // Nothing is put between the parts, so a line break at the seam has to come from the
        // model.
        const text = (beginnings.get(name) ?? '') + String(content)
        beginnings.set(name, text)
        if (goesOn === true) return 'Go on with the rest'
        // Cleared before the limit is checked: a refused text leaves nothing behind that a later
        // one of the same title would go on from.
        beginnings.delete(name)
        if (madeDocuments === MOST_DOCUMENTS) throw new Error(ENOUGH_DOCUMENTS)
        madeDocuments++
        return handOver(api, { type: String(type), title: name, text, isTracked: tracked === true })
      },
    },
    {
      name: 'find_pictures',
      label: t('findingPictures'),
      description: `Searches the web for pictures. ${LEAVES_MACHINE}`,
      inputSchema: textArguments({ query: '' }),
      run: async ({ query }) => JSON.stringify(await api.searchImages(String(query))),
    },
    canDraw && {
      name: 'draw_picture',
      label: t('drawingPicture'),
      description: `Has a picture made by a model, and gives its address. ${LEAVES_MACHINE}`,
      inputSchema: textArguments({ prompt: '' }, { aspect_ratio: 'Such as "16:9"' }),
      // The ratio is passed on only when it is a string; otherwise the request has no such key.
      run: async ({ prompt, aspect_ratio: ratio }) =>
        JSON.stringify(await api.generateImage({ prompt: String(prompt), ...(typeof ratio === 'string' && { aspectRatio: ratio }) })),
    },
    insertPicture && {
      name: 'insert_picture',
      label: t('addingPicture'),
      description: 'Puts a picture into the open document, at the cursor.',
      inputSchema: textArguments({ address: `One that find_pictures${canDraw ? ' or draw_picture' : ''} has given` }),
      run: async ({ address }) => {
        await insertPicture(await foundPicture(String(address), api))
        return 'The picture is in the document'
      },
    },
  ]
  return tools.filter(tool => typeof tool === 'object')
}

/** Arguments that are texts, with what is to be said of them. */
function textArguments(needed: Record<string, string>, others: Record<string, string> = {}): Record<string, unknown> {
  // A name with an empty description gets its type alone. The names in `needed` become the
  // required ones, so `aspect_ratio` may be missing and `prompt` may not.
  const properties = Object.entries({ ...needed, ...others }).map(([name, description]) => [
    name,
    { type: 'string', ...(description && { description }) },
  ])
  return { type: 'object', properties: Object.fromEntries(properties) as object, required: Object.keys(needed) }
}

export interface Written {
  type: string
  title: string
  text: string
  isTracked: boolean
}

export async function handOver(api: AssistantApi, { type, title, text, isTracked }: Written): Promise<string> {
  const kind = type as 'docx' | 'pdf' | 'md' | 'xlsx' | 'csv'
  // For these two the model writes HTML, which is converted and gets its pictures; the text of the
  // others goes on unchanged.
  const isHtml = kind === 'docx' || kind === 'pdf'
  // A Word document that the user goes on with belongs to the same matter.
  const project = kind === 'docx' ? await api.tabProject() : null
  // The properties are worked out in order: the pictures are in before `isReadingAlong` looks at
  // the keyboard, so it tells where the user is when the document is made, not when the tool
  // began.
  const reply = await api.createDocument({
    type: kind,
    title,
    content: isHtml ? await withPictures(documentHtml(text), api) : text,
    ...(project && { project: { uuid: project } }),
    ...(isTracked && { revisions: true }),
    isAwaited: isReadingAlong(),
  })
  if (!reply.ok) throw new Error(reply.error)
  return reply.path ? `It is saved as "${fileNameOf(reply.path)}", and open` : 'It is open in a new tab, and not saved yet'
}

/** The keyboard is neither in the document nor in a question that the user has begun. */
function isReadingAlong(): boolean {
  // This `document` is the page, not the one that `programTools` is given.
  const field = document.activeElement
  if (field === null || field === document.body) return true
  // An empty question field in the panel still counts as reading along; one with text in it, or a
  // field outside of the panel, does not.
  return field.closest('.assistant') !== null && !(field instanceof HTMLTextAreaElement && field.value !== '')
}

/** Documents load nothing from outside, so their pictures have to be in them. */
async function withPictures(html: string, api: AssistantApi): Promise<string> {
  // Images in a parsed document are not loaded by the browser, so nothing is fetched until
  // `foundPicture` is asked.
  const page = new DOMParser().parseFromString(html, 'text/html')
  const pictures = [...page.querySelectorAll('img')]
  await Promise.all(
    pictures.map(async picture => {
      // A picture that cannot be had becomes undefined and is taken out, so that it does not make
      // `Promise.all` fail for the whole document.
      const found = await foundPicture(picture.getAttribute('src') ?? '', api).catch(() => undefined)
      if (found) picture.src = await dataUrlOf(found)
      else picture.remove()
    }),
  )
  // Without pictures the HTML stays as it came; otherwise only what is inside the body is given
  // back.
  return pictures.length > 0 ? page.body.innerHTML : html
}
