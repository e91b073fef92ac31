/*
 * Feeds settings, written as each system's tool prints them, straight to the parsers, so no
 * program runs and the cases of all three systems are checked on any of them. The samples also
 * name a proxy for plain http, other.example, which must not be taken for the secure one. The
 * second test covers the automatic mode, from the script's address to the answer it gives.
 */
import { expect, test } from 'vitest'
import { proxyChosen, proxyScriptIn, systemProxyIn } from './system-proxy'

const gnome = (mode: string, host: string): string =>
  [
    `org.gnome.system.proxy ignore-hosts ['localhost']`,
    `org.gnome.system.proxy mode '${mode}'`,
    `org.gnome.system.proxy.http host 'other.example'`,
    `org.gnome.system.proxy.http port 3128`,
    `org.gnome.system.proxy.https host '${host}'`,
    `org.gnome.system.proxy.https port 8080`,
  ].join('\n')

/**
 * HTTPEnable stays 1, so `mac(0)` yields nothing only if the switch for secure addresses is the
 * one read.
 */
const mac = (isOn: 0 | 1): string =>
  `<dictionary> {\n  HTTPEnable : 1\n  HTTPProxy : other.example\n  HTTPSEnable : ${isOn}\n  HTTPSPort : 8080\n  HTTPSProxy : proxy.example\n}`

const windows = (isOn: 0 | 1, server: string): string =>
  `\r\nHKEY_CURRENT_USER\\Software\r\n    ProxyEnable    REG_DWORD    0x${isOn}\r\n    ProxyServer    REG_SZ    ${server}\r\n    ProxyOverride    REG_SZ    <local>\r\n`

test('the proxy for secure addresses is read from the settings of each system, while it is switched on', () => {
  // "http=other.example:80" alone gives undefined: the equals sign can be part of no host, and
  // what follows it is not behind "https=".
  for (const [platform, settings, proxy] of [
    ['linux', gnome('manual', 'proxy.example'), 'proxy.example:8080'],
    ['linux', gnome('none', 'proxy.example'), undefined],
    ['linux', gnome('manual', ''), undefined],
    ['darwin', mac(1), 'proxy.example:8080'],
    ['darwin', mac(0), undefined],
    ['win32', windows(1, 'proxy.example:8080'), 'proxy.example:8080'],
    ['win32', windows(1, 'http=other.example:80;https=proxy.example:8080'), 'proxy.example:8080'],
    ['win32', windows(1, 'http=other.example:80'), undefined],
    ['win32', windows(0, 'proxy.example:8080'), undefined],
  ] as const)
    expect(systemProxyIn(platform, settings), settings).toBe(proxy)
})

test('a script that chooses the proxy is known, and its first choice counts', () => {
  const settings = (mode: string): string => `${gnome(mode, '')}\norg.gnome.system.proxy autoconfig-url 'http://office.example/proxy.pac'`
  // Empty and undefined differ: automatic mode without an address still means a script, while
  // manual mode ignores an address left in the settings.
  expect([settings('auto'), gnome('auto', ''), settings('manual')].map(proxyScriptIn)).toEqual([
    'http://office.example/proxy.pac',
    '',
    undefined,
  ])
  for (const [answer, proxy] of [
    ["(['http://proxy.example:8080', 'direct://'],)", 'proxy.example:8080'],
    ["(['direct://'],)", undefined],
    ["(['socks5://proxy.example:1080'],)", undefined],
    ['', undefined],
  ] as const)
    expect(proxyChosen(answer)).toBe(proxy)
})
