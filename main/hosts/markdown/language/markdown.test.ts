import { expect, test } from 'vitest'
import { createMarkdown } from '.'

test('bare addresses are links, and names of files are not', () => {
  const markdown = createMarkdown()
  for (const [written, ...addresses] of [
    ['See example.com and https://notes.md', 'http://example.com', 'https://notes.md'],
    ['See notes.md, README.md#terms and www.gov.md or gov.md/laws', 'http://www.gov.md', 'http://gov.md/laws'],
    ['Only notes.md'],
  ] as const)
    expect([...markdown.render(written).matchAll(/href="([^"]*)"/g)].map(([, address]) => address)).toEqual(addresses)
})
