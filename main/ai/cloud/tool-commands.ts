// What the cloud's command-line tool does for the program. Only the fields read here are relied on.

import { errorText, listOf, recordOf, textOf } from '../../../common'
import { readBytes, timeLimit } from '../../web'
import type { ImageHit, WebHit } from '../channels'
import { GENERATE_TIMEOUT_MS, SEARCH_TIMEOUT_MS, freeText, type CloudTool } from './tool-process'

/**
 * Only the prompt is required; an empty text or list for another option leaves that option out of
 * the command.
 */
export interface ImageOptions {
  prompt: string
  model?: string
  referenceImageUrls?: readonly string[]
  aspectRatio?: string
  imageSize?: string
  signal?: AbortSignal
}

export interface GeneratedImage {
  url: string
  /** Empty when there is none. */
  taskId: string
}

/**
 * Texts as the tool told them, empty where it told none. The id is never empty, since entries
 * without one are dropped.
 */
export interface PastProject {
  projectId: string
  type: string
  title: string
  ctime: string
  /** An address, or a path on the cloud's site. */
  projectUrl: string
}

/**
 * `total` counts the whole list when the tool tells it, and otherwise only the projects of this
 * page.
 */
export interface PastProjectsPage {
  projects: PastProject[]
  total: number
  hasMore: boolean
}

export interface CloudLoginInfo {
  email: string
  /** Empty when the tool tells none. */
  plan: string
  creditBalance?: number
}

const LONGEST_FILE = 512 * 1024 * 1024
const COPYRIGHT_HOSTS = ['gettyimages', 'istockphoto', 'shutterstock', 'corbis']
/**
 * In order of preference: the first one holding more than white space is the answer.
 */
const ANALYSIS_FIELDS = ['analysis', 'analysis_result', 'result', 'content', 'text', 'answer', 'transcript']

/**
 * The maximum is not passed to the tool; the hits are cut here. An empty answer is left out of the
 * result.
 */
export async function vrxWebSearch(tool: CloudTool, query: string, maximum = 6): Promise<{ results: WebHit[]; answer?: string }> {
  const { organic_results: hits, answer } = dataOf(await tool.runVrx(['search', freeText(query)], SEARCH_TIMEOUT_MS))
  const results = listOf(hits)
    .slice(0, maximum)
    .map(({ title, link, snippet }) => ({ title: textOf(title), url: textOf(link), snippet: textOf(snippet) }))
  return { results, ...(textOf(answer) && { answer: textOf(answer) }) }
}

/**
 * Hits without an address and stock photographs go before the cut, so they use up no places: of 12
 * hits with 3 dropped, 9 remain and 8 are returned. Cutting first could have left only 5.
 */
export async function vrxImageSearch(tool: CloudTool, query: string, maximum = 8): Promise<ImageHit[]> {
  const { data } = recordOf(await tool.runVrx(['img-search', freeText(query)], SEARCH_TIMEOUT_MS))
  return listOf(data)
    .map(({ image_url: url, imageUrl, link, title, source, width, height }) => ({
      title: textOf(title),
      imageUrl: textOf(url) || textOf(imageUrl),
      sourceUrl: textOf(link),
      source: textOf(source) || safeHost(textOf(link)),
      ...(isSize(width) && { width }),
      ...(isSize(height) && { height }),
    }))
    .filter(({ imageUrl }) => imageUrl && !isStockPhoto(imageUrl))
    .slice(0, maximum)
}

export async function vrxGenerateImage(tool: CloudTool, options: ImageOptions): Promise<GeneratedImage> {
  const { prompt, model, referenceImageUrls = [], aspectRatio, imageSize, signal } = options
  const args = [
    'img',
    freeText(prompt),
    ...(model ? ['-m', freeText(model)] : []),
    ...(referenceImageUrls.length > 0 ? ['--image_urls', ...referenceImageUrls.map(freeText)] : []),
    ...(aspectRatio ? ['--aspect_ratio', freeText(aspectRatio)] : []),
    ...(imageSize ? ['--image_size', freeText(imageSize)] : []),
  ]
  const value = await tool.runVrx(args, GENERATE_TIMEOUT_MS, signal)
  const { generated_images: generated, images } = dataOf(value)
  // Only the first image is read, with `generated_images` preferred over `images`. Without any,
  // the empty record leads to the error below.
  const { image_urls_nowatermark: clean, image_urls: marked, url, task_id: taskId } = listOf(generated ?? images)[0] ?? {}
  // Takes the first address without a watermark, then the first marked one, then the plain `url`.
  // An empty or missing list yields an empty text, which `find` passes over.
  const address = [clean, marked].map(urls => textOf((Array.isArray(urls) ? (urls as unknown[]) : [])[0])).find(Boolean) ?? textOf(url)
  if (!address) throw new Error(`vrx image generation returned no result: ${startOf(value)}`)
  return { url: await vrxResolveDownloadUrl(tool, address), taskId: textOf(taskId) }
}

/** Addresses of the cloud's file store open only for its tool. Any other, and one that cannot be resolved, stays. */
async function vrxResolveDownloadUrl(tool: CloudTool, url: string): Promise<string> {
  // Any other address costs no further run of the tool.
  if (!url.includes('/api/files/')) return url
  try {
    const value = await tool.runVrx(['download', freeText(url)], SEARCH_TIMEOUT_MS)
    // The address may stand inside `data` or beside it; with neither, the one given is returned.
    return textOf(dataOf(value).download_url) || textOf(recordOf(value).download_url) || url
  } catch (error) {
    console.warn('[vrx] no download address:', errorText(error))
    return url
  }
}

/**
 * Gives the address under which later commands can name the file. The wrapper address is
 * preferred, then the outer `url`, then the one inside `data`.
 */
async function vrxUpload(tool: CloudTool, path: string): Promise<string> {
  const value = await tool.runVrx(['upload', freeText(path)], GENERATE_TIMEOUT_MS)
  const data = recordOf(recordOf(value).data)
  const url = textOf(data.file_wrapper_url) || textOf(recordOf(value).url) || textOf(data.url)
  if (!url) throw new Error(`vrx upload did not return a URL: ${startOf(value)}`)
  return url
}

/**
 * Three steps that depend on each other: the file is uploaded, the tool converts it by its
 * uploaded address, and the document is fetched from the link in the answer.
 */
export async function vrxConvertPdfToDocx(tool: CloudTool, pdfPath: string, signal?: AbortSignal): Promise<Uint8Array> {
  const uploaded = await vrxUpload(tool, pdfPath)
  const value = await tool.runVrx(['convert', freeText(uploaded)], GENERATE_TIMEOUT_MS, signal)
  const result = textOf(dataOf(value).result)
  // The result is text with a link in it. An address in round brackets, as in a Markdown link, is
  // taken first without the brackets; otherwise the first bare address, up to white space or a
  // closing bracket.
  const link = /\((https?:\/\/[^)\s]+)\)/.exec(result)?.[1] ?? /https?:\/\/[^\s)]+/.exec(result)?.[0]
  if (!link) throw new Error(`file_convert returned no link: ${startOf(value)}`)
  return download(await vrxResolveDownloadUrl(tool, link), 'DOCX', signal)
}

export async function vrxAnalyzeMedia(
  tool: CloudTool,
  { mediaUrls, requirements, signal }: { mediaUrls: readonly string[]; requirements: string; signal?: AbortSignal },
): Promise<string> {
  // Addresses and requirements both go through `freeText`, so a requirement such as "-v" arrives
  // as text and not as an option.
  const args = ['media-analyze', '--media_urls', ...mediaUrls.map(freeText), '--requirements', freeText(requirements)]
  const value = await tool.runVrx(args, GENERATE_TIMEOUT_MS, signal)
  const data = recordOf(value).data ?? value
  if (typeof data === 'string') return data
  // The trim only tests for blank text; the answer keeps its own spacing. When no field fits, the
  // whole data is returned as JSON, so the caller still gets what the tool said.
  return ANALYSIS_FIELDS.map(field => textOf(recordOf(data)[field])).find(text => text.trim()) ?? JSON.stringify(data)
}

/**
 * Asks for one page. An offset of 0 is left out of the command, while a limit is sent whenever it
 * is defined, even 0.
 */
export async function vrxListPastProjects(
  tool: CloudTool,
  options: { artifactTypes?: readonly string[]; limit?: number; offset?: number; signal?: AbortSignal } = {},
): Promise<PastProjectsPage> {
  const { artifactTypes = [], limit, offset, signal } = options
  const args = [
    'projects',
    ...(artifactTypes.length > 0 ? ['--artifact_types', ...artifactTypes.map(freeText)] : []),
    ...(limit === undefined ? [] : ['--limit', String(limit)]),
    ...(offset ? ['--offset', String(offset)] : []),
  ]
  const value = await tool.runVrx(args, SEARCH_TIMEOUT_MS, signal)
  const known = recordOf(recordOf(recordOf(value).session_state).past_projects).projects
  // Addresses come in a list of their own and are joined by project id. A project "p2" without one
  // gets the path "/agents?id=p2".
  const addresses = new Map(listOf(known).map(({ project_id: id, project_url: url }) => [id, textOf(url)]))
  const { projects: listed, total, has_more: hasMore } = dataOf(value)
  const projects = listOf(listed)
    .filter(({ project_id: id }) => textOf(id))
    .map(({ project_id: id, type, title, ctime }) => ({
      projectId: textOf(id),
      type: textOf(type),
      title: textOf(title),
      ctime: textOf(ctime),
      projectUrl: addresses.get(id) || `/agents?id=${textOf(id)}`,
    }))
  // Only a literal true counts as more, so a missing or odd value ends the paging of a caller that
  // goes by it.
  return { projects, total: Number.isFinite(total) ? (total as number) : projects.length, hasMore: hasMore === true }
}

/** Nothing when the tool cannot tell. */
export async function vrxLoginInfo(tool: CloudTool): Promise<CloudLoginInfo | undefined> {
  try {
    const {
      email,
      plan,
      personal_plan: personalPlan,
      credit_balance: credits,
    } = dataOf(await tool.runVrx(['login-info'], SEARCH_TIMEOUT_MS))
    if (!textOf(email)) return undefined
    // `Number(null)` would be 0 and show as an empty balance, so a missing value is turned into
    // NaN and left out below. A number sent as text, such as "12.5", is accepted.
    const creditBalance = Number(credits ?? NaN)
    return {
      email: textOf(email),
      plan: textOf(plan) || textOf(personalPlan),
      ...(Number.isFinite(creditBalance) && { creditBalance }),
    }
  } catch (error) {
    console.warn('[vrx] no account information:', errorText(error))
    return undefined
  }
}

export async function download(url: string, kind: string, signal?: AbortSignal): Promise<Uint8Array> {
  // One time limit covers both the reply and the reading of its body.
  const deadline = timeLimit(GENERATE_TIMEOUT_MS, signal)
  const response = await fetch(url, { signal: deadline })
  if (!response.ok) throw new Error(`${kind} download failed: HTTP ${response.status}`)
  const bytes = await readBytes(response.body, LONGEST_FILE, deadline)
  // Too long a file is an error, so that no caller takes a part of it for the whole.
  if (bytes.length > LONGEST_FILE) throw new Error(`${kind} download failed: the file has no end`)
  return bytes
}

/** Stock photographs may not be used freely, so no search shows them. */
export function isStockPhoto(imageUrl: string): boolean {
  // Looks through the whole address, not only the host, so a name in the path or query drops the
  // picture too.
  return COPYRIGHT_HOSTS.some(host => imageUrl.toLowerCase().includes(host))
}

/**
 * Empty for what is no address, where the constructor would throw. A port is not included.
 */
export function safeHost(url: string): string {
  return URL.canParse(url) ? new URL(url).hostname : ''
}

/**
 * Accepts both a record wrapped in `data` and one without the wrapper. Data that is null or plain
 * text counts as no wrapper, while an empty `data` record is taken as it is.
 */
function dataOf(value: unknown): Record<string, unknown> {
  const { data } = recordOf(value)
  return typeof data === 'object' && data !== null ? recordOf(data) : recordOf(value)
}

/**
 * Refuses 0, negative numbers and sizes sent as text, so a picture then carries no size at all.
 */
function isSize(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}

/**
 * Keeps error messages short: the first 200 characters of the tool's answer.
 */
function startOf(value: unknown): string {
  return JSON.stringify(value).slice(0, 200)
}
