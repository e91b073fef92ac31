// The proxy that the settings of the system name for secure web addresses. Scripts that choose one for each address are not run.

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

/** As "host:port"; nothing also where the system does not tell. */
export async function readSystemProxy(): Promise<string | undefined> {
  const source = SOURCES[process.platform]
  if (!source) return undefined
  const [program, ...args] = source.command
  return runProgram(program, args, { timeoutMs: TIMEOUT_MS }).then(source.proxyIn, () => undefined)
}

export function systemProxyIn(platform: NodeJS.Platform, settings: string): string | undefined {
  return SOURCES[platform]?.proxyIn(settings)
}

function hostAndPort(host: string | undefined, port: string | undefined): string | undefined {
  return host && Number(port) > 0 ? `${host}:${port}` : undefined
}
