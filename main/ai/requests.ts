// The requests of every page that has an assistant, and of the settings.

import { errorText, recordOf, textOf } from '../../common'
import { AI_CHANNELS as AI, type AgentImage, type AiChatRequest, type AiRequests, type AiSettings, type AiStreamRequest } from './channels'
import { vrxGenerateImage, vrxLoginInfo } from './cloud'
import { areCloudToolsOn, readSettings, type AiHost } from './host'
import { imageSearch, webSearch, type SearchServices } from './search'
import { withoutKeys } from './settings'
import { readBytes } from './transport'
import { AiTurns } from './turns'

const MAX_REMOTE_IMAGE_BYTES = 20 * 1024 * 1024

/** The model reads these as the result of its tool. */
const NO_CLOUD_ACCOUNT = 'Ostrivan account is not logged in on this machine; ask the user to log in first'
const CLOUD_TOOLS_OFF = 'Ostrivan cloud tools are turned off in Settings (AI Model); enable them to use this tool'

export function answerAiRequests(host: AiHost): void {
  const turns = new AiTurns(host)
  host.runtime.channels.answer<AiRequests>({
    [AI.readiness]: () => turns.readiness(),
    [AI.getSettings]: async () => withoutKeys(await readSettings(host)),
    [AI.setSettings]: (_, settings) => host.settings.write(checkedSettings(settings)),
    [AI.stream]: (page, request) => turns.stream(page, { ...(request as AiStreamRequest), settings: settingsIn(request) }),
    [AI.cancelStream]: (_, requestId) => turns.cancel(textOf(requestId)),
    [AI.chat]: (_, request) => turns.chat({ ...(request as AiChatRequest), settings: settingsIn(request) }),
    [AI.webSearch]: async (_, query, maximum) => webSearch(await searchServices(host), String(query), countOf(maximum)),
    [AI.imageSearch]: async (_, query, maximum) => imageSearch(await searchServices(host), String(query), countOf(maximum)),
    [AI.fetchImage]: (_, url) => fetchImage(host, String(url)),
    [AI.generateImage]: (_, request) => generateImage(host, recordOf(request)),
    [AI.cloudAccount]: async (_, withEmail) => {
      if (!(await host.tool.hasVrxAuth())) return { loggedIn: false }
      const email = withEmail === true ? (await vrxLoginInfo(host.tool))?.email : undefined
      return { loggedIn: true, ...(email && { email }) }
    },
    [AI.cloudLogin]: () => host.signIn.ensureDovetrailLogin(url => host.openUrl(url)),
  })
}

function settingsIn(request: unknown): AiSettings {
  return checkedSettings(recordOf(request).settings)
}

function checkedSettings(settings: unknown): AiSettings {
  const { provider, providers } = recordOf(settings)
  if (!textOf(provider) || typeof providers !== 'object' || providers === null) throw new TypeError('the AI settings are missing')
  return settings as AiSettings
}

function countOf(maximum: unknown): number | undefined {
  return typeof maximum === 'number' ? maximum : undefined
}

async function searchServices(host: AiHost): Promise<SearchServices> {
  const tool = (await areCloudToolsOn(host)) ? host.tool : undefined
  return { ...host.search, serperKey: process.env.SERPER_API_KEY ?? '', ...(tool && { tool }) }
}

async function fetchImage(host: AiHost, url: string): Promise<AgentImage | null> {
  try {
    const response = await host.fetchRemoteImage(url)
    if (!response?.ok) {
      await response?.body?.cancel()
      return null
    }
    const bytes = await readBytes(response.body, MAX_REMOTE_IMAGE_BYTES)
    if (bytes.length > MAX_REMOTE_IMAGE_BYTES) return null
    const type = response.headers.get('content-type') ?? ''
    const kind = ['png', 'gif'].find(name => type.includes(name)) ?? 'jpeg'
    return { base64: bytes.toString('base64'), mime: `image/${kind}` }
  } catch (error) {
    console.warn('[ai] the picture cannot be fetched:', errorText(error))
    return null
  }
}

async function generateImage(host: AiHost, { prompt, aspectRatio }: Record<string, unknown>): Promise<{ url: string } | { error: string }> {
  if (!(await host.tool.hasVrxAuth())) return { error: NO_CLOUD_ACCOUNT }
  if (!(await areCloudToolsOn(host))) return { error: CLOUD_TOOLS_OFF }
  const wanted = textOf(prompt).trim()
  if (!wanted) return { error: 'prompt must not be empty' }
  try {
    const { url } = await vrxGenerateImage(host.tool, {
      prompt: wanted,
      aspectRatio: textOf(aspectRatio),
    })
    return { url }
  } catch (error) {
    return { error: errorText(error) }
  }
}
