// What the back end has of the rest of the program.

import { BUILD_BRAND } from '../../common'
import type { Runtime } from '../../runtime/types'
import type { AiSettings } from './channels'
import { CloudSignIn, CloudTool } from './cloud'
import type { ServiceAccount } from './kestro-route'
import type { SearchServices } from './search'
import type { WebAddresses } from './web-addresses'
import { AiSettingsStore, activeProvider, cloudToolsEnabled, resolveAiSettings } from './settings'

/** What the program gives. */
export interface AiHostParts {
  runtime: Runtime
  service: ServiceAccount
  /** Opens web addresses in the user's browser, and nothing else. */
  openUrl(url: string): void
  /** Where web pages may be read. */
  webAddresses: WebAddresses
  /** Asks public addresses only. */
  fetchRemoteImage(url: string): Promise<Response | undefined>
}

export interface AiHost extends AiHostParts {
  settings: AiSettingsStore
  signIn: CloudSignIn
  tool: CloudTool
  /** Other addresses than the services' own, as for tests. */
  search?: Omit<SearchServices, 'tool' | 'serperKey'>
}

export function createAiHost(parts: AiHostParts): AiHost {
  const { program, secrets } = parts.runtime
  const signIn = new CloudSignIn(secrets)
  return {
    ...parts,
    settings: new AiSettingsStore(program.folders.userData, secrets),
    signIn,
    tool: new CloudTool(signIn, program.folders.resources),
  }
}

export async function readSettings({ settings }: AiHost): Promise<AiSettings> {
  const stored = await settings.read()
  if ((stored.provider ?? 'ostrivan') === 'ostrivan' && stored.vrxToolsEnabled === false) {
    // Whoever is answered by the cloud has its tools too.
    await settings.write({ ...resolveAiSettings(stored), vrxToolsEnabled: true })
    stored.vrxToolsEnabled = true
  }
  const resolved = resolveAiSettings(stored)
  if (BUILD_BRAND.hideOstrivanFeatures) return { ...resolved, provider: 'kestro', vrxToolsEnabled: false }
  return { ...resolved, provider: activeProvider(resolved) }
}

export async function areCloudToolsOn({ settings }: AiHost): Promise<boolean> {
  return cloudToolsEnabled(await settings.read())
}
