// The proxy that the settings of the system name for secure web addresses. On Linux they may also name a script that chooses one; the
// desktop has a service that runs it, away from this program.

import { runProgram } from './run-program'

interface Source {
  command: readonly [string, ...string[]]
  proxyIn: (settings: string) => string | undefined
}

const SOURCES: Partial<Record<NodeJS.Platform, Source>> = {
  linux: {
    command: ['gsettings', 'list-recursively', 'org.gnome.system.proxy'],
    proxyIn: settings =>
      /^org\.gnome\.system\.proxy mode 'manual'$/m.test(settings)
        ? hostAndPort(
            /^org\.gnome\.system\.proxy\.https host '(.*)'$/m.exec(settings)?.[1],
            /^org\.gnome\.system\.proxy\.https port (\d+)$/m.exec(settings)?.[1],
          )
        : undefined,
  },
  darwin: {
    command: ['scutil', '--proxy'],
    proxyIn: settings =>
      /\bHTTPSEnable : 1\b/.test(settings)
        ? hostAndPort(/\bHTTPSProxy : (\S+)/.exec(settings)?.[1], /\bHTTPSPort : (\d+)/.exec(settings)?.[1])
        : undefined,
  },
  win32: {
    command: ['reg', 'query', 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'],
    // One proxy for everything, or "http=...;https=...".
    proxyIn: settings =>
      /\bProxyEnable\s+REG_DWORD\s+0x1\b/.test(settings)
        ? /\bProxyServer\s+REG_SZ\s+(?:\S*\bhttps=)?([^\s;=]+:\d+)(?=;|\s|$)/.exec(settings)?.[1]
        : undefined,
  },
}

const TIMEOUT_MS = 2_000

/** The script may have to be fetched first. */
const SCRIPT_TIMEOUT_MS = 10_000

const SCRIPT_RUNNER = ['--dest', 'org.gtk.GLib.PACRunner', '--object-path', '/org/gtk/GLib/PACRunner']

/** As "host:port", for requests to this address; nothing also where the system does not tell. */
export async function readSystemProxy(address: string): Promise<string | undefined> {
  const source = SOURCES[process.platform]
  if (!source) return undefined
  const [program, ...args] = source.command
  const settings = await runProgram(program, args, { timeoutMs: TIMEOUT_MS }).catch(() => '')
  const script = process.platform === 'linux' ? proxyScriptIn(settings) : undefined
  if (script === undefined) return source.proxyIn(settings)
  const call = ['call', '--session', ...SCRIPT_RUNNER, '--method', 'org.gtk.GLib.PACRunner.Lookup', script, address]
  const chosen = await runProgram('gdbus', call, { timeoutMs: SCRIPT_TIMEOUT_MS }).catch((error: unknown) => {
    console.warn('[proxy] the script that chooses it could not be asked:', error)
    return ''
  })
  return proxyChosen(chosen)
}

/** Its address; empty where the network itself names one. */
export function proxyScriptIn(settings: string): string | undefined {
  if (!/^org\.gnome\.system\.proxy mode 'auto'$/m.test(settings)) return undefined
  return /^org\.gnome\.system\.proxy autoconfig-url '(.*)'$/m.exec(settings)?.[1] ?? ''
}

/** The answer lists proxies by preference, as in "(['http://proxy.example:8080', 'direct://'],)". */
export function proxyChosen(answer: string): string | undefined {
  const [, first = ''] = /'([^']*)'/.exec(answer) ?? []
  return /^https?:\/\/([^/]+:\d+)/.exec(first)?.[1]
}

export function systemProxyIn(platform: NodeJS.Platform, settings: string): string | undefined {
  return SOURCES[platform]?.proxyIn(settings)
}

function hostAndPort(host: string | undefined, port: string | undefined): string | undefined {
  return host && Number(port) > 0 ? `${host}:${port}` : undefined
}
