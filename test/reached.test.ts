import { expect, test } from 'vitest'

/** By path from here. Without comments, which speak of what is gone. */
const sources = Object.entries(
  import.meta.glob<string>('../{bridge,common,helpers,main,modules,page,runtime}/**/*.{ts,tsx}', {
    eager: true,
    query: '?raw',
    import: 'default',
  }),
)
  .filter(([path]) => !/\.test\.tsx?$|\/mock\.ts$/.test(path))
  .map(([path, text]): [string, string] => [path, text.replaceAll(/\/\*[^]*?\*\/|(?<=^|\s)\/\/.*$/gm, '')])

test('whatever pages may ask or hear is asked and heard by one', () => {
  const pages = sources.filter(([path]) => /^\.\.\/(?:bridge|modules|page)\//.test(path)).map(([, text]) => text)
  const words = new Set(pages.join('\n').match(/\w+/g))
  const lost = sources.flatMap(([path, text]) => {
    if (!path.endsWith('/channels.ts')) return []
    return Array.from(text.matchAll(/export const (\w+) = channelTable\([^]*?\n\}\)/g)).flatMap(([table, name]) => {
      const operations = table
        .split(/^ {2}(?=\w+: \{)/m)
        .slice(1)
        .flatMap(operationsIn)
      return operations.filter(operation => !words.has(operation)).map(operation => `${name} ${operation}`)
    })
  })
  expect(lost.toSorted()).toEqual([...OF_OTHER_BRANDS, ...FOR_TOOLS].toSorted())
})

/** This one hides the cloud and its statistics. */
const OF_OTHER_BRANDS = [
  'AI_SETTINGS cloudAccount',
  'AI_SETTINGS cloudLogin',
  'CLOUD_PROJECTS accountLogout',
  'CLOUD_PROJECTS cloudProjectsCached',
  'CLOUD_PROJECTS cloudProjectsSync',
  'CLOUD_PROJECTS openCloudProject',
  'USAGE getAnalyticsEnabled',
  'USAGE setAnalyticsEnabled',
]

/** By which tests and checks work with documents as pages do. */
const FOR_TOOLS = ['DOCS focusWindow', 'DOCS listWindows', 'DOCS newWindow', 'DOCS recentFiles', 'HOME openTrash', 'SHEETS readRange']

/** Under the names that their pages call. */
function operationsIn(part: string): string[] {
  const kind = /^\w+/.exec(part)![0]
  const prefix = { events: 'on', questions: 'answer' }[kind] ?? ''
  return Array.from(part.matchAll(/(?<=[{\n]\s*)(\w+):\s*form</g), ([, name]) =>
    prefix ? `${prefix}${name![0]!.toUpperCase()}${name!.slice(1)}` : name!,
  )
}
