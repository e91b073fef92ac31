// The file of notices tells of every component that is shipped: a line of 72 hyphens, a heading, then the licence.

import type { NoticesSummary } from './channels'

const RULE = '-'.repeat(72)
const PACKAGE_LINE = /^(\S+) v(\S+) — (.+)$/
const FONT_LINE = /^.+ — (?:SIL OFL 1\.1|Apache-2\.0)$/
const FAMILIES = ['MIT', 'Apache-2.0', 'ISC']

export function summarizeNotices(text: string, featured: readonly string[]): NoticesSummary {
  const lines = text.split(/\r?\n/)
  const headings = lines.filter((_, index) => lines[index - 1] === RULE)
  const packages = headings.map(line => PACKAGE_LINE.exec(line)).filter(match => match !== null)
  const counts = new Map<string, number>()
  const components: NoticesSummary['components'] = {}
  for (const [, name, version, expression] of packages as unknown as [string, string, string, string][]) {
    const family = licenseFamily(expression)
    counts.set(family, (counts.get(family) ?? 0) + 1)
    if (featured.includes(name)) components[name] = { version, license: family === 'other' ? expression : family }
  }
  return {
    packages: packages.length,
    fonts: headings.filter(line => !PACKAGE_LINE.test(line) && FONT_LINE.test(line)).length,
    licenses: [...counts]
      .map(([license, count]) => ({ license, count }))
      .toSorted((a, b) => Number(a.license === 'other') - Number(b.license === 'other') || b.count - a.count),
    components,
  }
}

/** The first licence of an expression decides. */
export function licenseFamily(expression: string): string {
  const first = /^\(?\s*([\w.+-]*)/.exec(expression.trim())![1]!
  if (/^BSD-\d/.test(first)) return 'BSD'
  return FAMILIES.includes(first) ? first : 'other'
}
