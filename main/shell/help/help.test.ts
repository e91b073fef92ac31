import { expect, test } from 'vitest'
import { licenseFamily, summarizeNotices } from './notices'

const RULE = '-'.repeat(72)

test('the notices are counted by their headings alone', () => {
  const heading = (text: string) => `${RULE}\r\n${text}\r\n\r\nPermission is hereby granted …\r\n`
  const text = [
    'Intro v1 — MIT',
    heading('isc1 v1 — ISC'),
    heading('a v1.2.3 — (MIT OR Apache-2.0)'),
    heading('b v2.0.0 — BlueOak-1.0.0'),
    heading('c v1 — MIT'),
    heading('d v1 — BSD-3-Clause'),
    heading('Noto Sans — SIL OFL 1.1'),
    heading('Own Sans — Free'),
    `${RULE}-\r\ne v1 — MIT`,
  ].join('\r\n')
  expect(summarizeNotices(text, ['a', 'b', 'z'])).toEqual({
    packages: 5,
    fonts: 1,
    licenses: [
      { license: 'MIT', count: 2 },
      { license: 'ISC', count: 1 },
      { license: 'BSD', count: 1 },
      { license: 'other', count: 1 },
    ],
    components: { a: { version: '1.2.3', license: 'MIT' }, b: { version: '2.0.0', license: 'BlueOak-1.0.0' } },
  })
})

test('licences are of the family that they name first', () => {
  const families = ['Apache-2.0 WITH LLVM-exception', '( ISC OR MIT)', '0BSD', 'MIT-0', 'CC0-1.0', ''].map(licenseFamily)
  expect(families).toEqual(['Apache-2.0', 'ISC', 'other', 'other', 'other', 'other'])
})
