// The requests of every page that has an assistant, and of the settings.

import { errorText, flag, list, number, optional, record, text } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import { aiSettings, streamRequest } from './asked'
import { AI_SETTINGS, ASSISTANT, CLOUD_PROJECTS } from './channels'
import { CloudProjects, cloudProjectExternalUrl, vrxGenerateImage, vrxLoginInfo } from './cloud'
import { FoundPictures } from './found-pictures'
import { areCloudToolsOn, readSettings, type AiHost } from './host'
import { imageSearch, webSearch, type SearchServices } from './search'
import { withoutKeys } from './settings'
import { AiTurns } from './turns'
import { UnaskedReads } from './unasked-reads'

/** The model reads these as the result of its tool. */
const NO_CLOUD_ACCOUNT = 'Ostrivan account is not logged in on this machine; ask the user to log in first'
/**
 * Returned when there is an account but the user has switched the tools off, so that the model can
 * tell the two cases apart.
 */
const CLOUD_TOOLS_OFF = 'Ostrivan cloud tools are turned off in Settings (AI Model); enable them to use this tool'

/** Enough for a long presentation. */
const MOST_PICTURES = 100

interface ImageWish {
  prompt: string
  aspectRatio?: string
}

/**
 * Call once per runtime, with the host's services ready. The turns, the found pictures and the
 * cloud projects made here are shared by all pages.
 */
export function answerAiRequests(host: AiHost): void {
  const { runtime, settings, signIn, tool } = host
  const turns = new AiTurns(host)
  const pictureReads = new UnaskedReads(MOST_PICTURES)
  // Holds the addresses that may be fetched as pictures. `searchImages` and `generateImage` add to
  // it; `fetchFoundImage` is the sole reader.
  const pictures = new FoundPictures(url => host.fetchRemoteImage(url))

  // `checked` tests the arguments before a handler runs, so the handlers can rely on their types.
  answerPages(runtime.channels, ASSISTANT, ANY_PAGE, {
    assistantReadiness: () => turns.readiness(),
    streamAnswer: checked([streamRequest], (page, request) => turns.stream(page, request)),
    cancelAnswer: checked([text], (_, requestId) => turns.cancel(requestId)),
    allowWebPages: checked([list(text)], (page, addresses) => host.webAddresses.addWritten(page, addresses)),
    openAnswerLink: checked([text], async (page, address) => {
      // The press is taken first: without one the address is not even looked at. Both conditions
      // must hold before the browser opens.
      const url = (await page.takePress()) && (await host.webAddresses.openable(page, address))
      if (url) host.openUrl(url)
    }),
    searchWeb: checked([text, optional(number)], async (_, query, maximum) => {
      const found = await webSearch(await searchServices(host), query, maximum)
      // An address becomes known here, before the answer that may link to it is shown;
      // `openAnswerLink` asks the same register.
      for (const { url } of found.results) host.webAddresses.add(url)
      return found
    }),
    searchImages: checked([text, optional(number)], async (_, query, maximum) => {
      const found = await imageSearch(await searchServices(host), query, maximum)
      // The two addresses serve different ends: the picture may be fetched, and the page it comes
      // from may be opened as a link.
      for (const { imageUrl, sourceUrl } of found.images) {
        pictures.add(imageUrl)
        host.webAddresses.add(sourceUrl)
      }
      return found
    }),
    generateImage: checked([record<ImageWish>({ prompt: text, aspectRatio: optional(text) })], async (_, wish) => {
      const drawn = await generateImage(host, wish)
      // A failed drawing has `error` and no `url`, so nothing is registered for it.
      if ('url' in drawn) pictures.add(drawn.url)
      return drawn
    }),
    fetchFoundImage: checked([text], async (page, url) => (pictureReads.take(page) ? pictures.fetch(url) : null)),
  })

  answerPages(runtime.channels, AI_SETTINGS, ANY_PAGE, {
    getAiSettings: async () => withoutKeys(await readSettings(host)),
    setAiSettings: checked([aiSettings], (_, given) => settings.write(given)),
    testAiSettings: checked([aiSettings], (_, given) => turns.test(given)),
    cloudAccount: checked([optional(flag)], async (_, withEmail) => {
      if (!(await tool.hasVrxAuth())) return { loggedIn: false }
      // The email costs a further call of the tool, so it is asked for on demand. If it can't be
      // told, the account still counts as logged in.
      const email = withEmail ? (await vrxLoginInfo(tool))?.email : undefined
      return { loggedIn: true, ...(email && { email }) }
    }),
    cloudLogin: () => signIn.ensureDovetrailLogin(url => host.openUrl(url)),
  })

  const projects = new CloudProjects(tool, runtime.program.folders.userData)
  answerPages(runtime.channels, CLOUD_PROJECTS, ANY_PAGE, {
    cloudProjectsCached: () => projects.readCloudProjectsStore(),
    // A failed listing is logged and answered with null, so that the page can tell it from an
    // empty list and needs no error handling.
    cloudProjectsSync: () =>
      projects.syncCloudProjects().catch(error => {
        console.warn('[vrx] the cloud projects could not be listed:', errorText(error))
        return null
      }),
    openCloudProject: checked([text], (_, projectUrl) => {
      // An address that yields no external URL is dropped silently.
      const url = cloudProjectExternalUrl(projectUrl)
      if (url) host.openUrl(url)
    }),
    // The stored projects belong to the account and go with it. They are cleared after the logout
    // has succeeded; if it throws, they stay.
    accountLogout: async () => {
      await signIn.dovetrailLogout()
      projects.clearCloudProjectsStore()
    },
  })
}

/**
 * Built anew for each search, so a change of the switch takes effect with the next one.
 */
async function searchServices(host: AiHost): Promise<SearchServices> {
  const tool = (await areCloudToolsOn(host)) ? host.tool : undefined
  // `host.search` is spread first, so it can replace addresses, but the key and the tool set here
  // win over it.
  return { ...host.search, serperKey: process.env.SERPER_API_KEY ?? '', ...(tool && { tool }) }
}

/**
 * Failures come back as `error` texts and not as exceptions, since the model reads them. The order
 * counts: the account, then the switch, then the prompt, so a blank prompt without an account
 * reports the account.
 */
async function generateImage(host: AiHost, { prompt, aspectRatio = '' }: ImageWish): Promise<{ url: string } | { error: string }> {
  if (!(await host.tool.hasVrxAuth())) return { error: NO_CLOUD_ACCOUNT }
  if (!(await areCloudToolsOn(host))) return { error: CLOUD_TOOLS_OFF }
  const wanted = prompt.trim()
  if (!wanted) return { error: 'prompt must not be empty' }
  try {
    const { url } = await vrxGenerateImage(host.tool, { prompt: wanted, aspectRatio })
    return { url }
  } catch (error) {
    return { error: errorText(error) }
  }
}
