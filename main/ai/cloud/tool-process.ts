// The cloud's command-line tool, run as a process of its own for each call. It prints JSON, sometimes after lines of its log.

import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { CodedError, parseRecord, recordOf, textOf } from '../../../common'
import { PROXY_VARIABLES, proxyAddress } from '../../web'
import type { CloudSignIn } from './sign-in'

export const SEARCH_TIMEOUT_MS = 60_000
export const GENERATE_TIMEOUT_MS = 600_000

const MAX_BUFFER = 32 * 1024 * 1024
const TOOL_PACKAGE = '@ostrivan/tool-cli'

export class CloudTool {
  /** Null when it was looked for and is not installed. */
  #installed: string | null | undefined

  constructor(
    private readonly signIn: CloudSignIn,
    private readonly resourcesFolder: string,
    private readonly environment: NodeJS.ProcessEnv = process.env,
  ) {}

  resolveVrxEntry(): string | undefined {
    if (this.environment.VRX_CLI_PATH) return this.environment.VRX_CLI_PATH
    if (this.#installed === undefined) this.#installed = installedEntry(this.resourcesFolder) ?? null
    return this.#installed ?? undefined
  }

  /** Empty when there is none. */
  async vrxApiKey(): Promise<string> {
    return this.environment.VRX_API_KEY || (await this.signIn.dovetrailApiKey()) || keyOfTool()
  }

  async hasVrxAuth(): Promise<boolean> {
    if (this.environment.AI_SEARCH_DISABLE_VRX === '1' || !this.resolveVrxEntry()) return false
    return (await this.vrxApiKey()) !== ''
  }

  async runVrx(args: readonly string[], timeoutMs: number, signal?: AbortSignal): Promise<unknown> {
    const entry = this.resolveVrxEntry()
    if (!entry) throw new CodedError('not-installed', "The cloud's command-line tool package is not installed")
    const key = await this.vrxApiKey()
    const environment = { ...childEnvironment(this.environment), ...(key && { VRX_API_KEY: key }) }
    const output = await new Promise<string>((resolve, reject) => {
      const options = { env: environment, timeout: timeoutMs, maxBuffer: MAX_BUFFER, killSignal: 'SIGKILL', signal } as const
      execFile(process.execPath, [entry, ...args, '--output', 'json'], options, (error, stdout, stderr) => {
        const detail = stderr.trim().slice(0, 500)
        // The further lines of the message are the error output, whole.
        const [message] = error?.message.split('\n', 1) ?? []
        if (error) reject(new Error(message + (detail && ` | stderr: ${detail}`), { cause: error }))
        else resolve(stdout)
      })
    })
    return parseVrxOutput(output)
  }
}

/** A text of the user or the model: one that begins with a hyphen would change what the command does. */
export function freeText(text: string): string {
  return text.startsWith('-') ? ` ${text}` : text
}

function parseVrxOutput(output: string): unknown {
  const value = lastJson(output.trim())
  if (value === undefined) throw new Error(`No JSON found in vrx output: ${output.slice(0, 300)}`)
  const { status, message } = recordOf(value)
  if (status && status !== 'ok') throw new Error(`vrx returned an error: ${textOf(message) || textOf(status)}`)
  return value
}

function lastJson(output: string): unknown {
  const lines = output.split('\n')
  const starts = lines.map((line, index) => (/^\s*[{[]/.test(line) ? index : -1)).filter(index => index > 0)
  for (const start of [0, ...starts.toReversed()]) {
    try {
      return JSON.parse(lines.slice(start).join('\n'))
    } catch {
      // The JSON begins on another line.
    }
  }
  return undefined
}

/** Among the program's own packages, or shipped beside its resources. */
function installedEntry(resourcesFolder: string): string | undefined {
  for (const place of [import.meta.url, join(resourcesFolder, 'vrx/tool.js')]) {
    try {
      return createRequire(place).resolve(TOOL_PACKAGE)
    } catch {
      // The tool is not installed there.
    }
  }
  return undefined
}

function keyOfTool(): string {
  try {
    return textOf(parseRecord(readFileSync(join(homedir(), '.ostrivan-tool-cli/config.json'), 'utf8')).api_key)
  } catch {
    return ''
  }
}

/** The tool honours a proxy only under these names, and only when it is told to. */
function childEnvironment(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const proxy = proxyAddress(environment)
  if (!proxy) return environment
  const others = Object.fromEntries(Object.entries(environment).filter(([name]) => !PROXY_VARIABLES.includes(name)))
  return { ...others, NODE_USE_ENV_PROXY: '1', HTTPS_PROXY: proxy, HTTP_PROXY: proxy }
}
