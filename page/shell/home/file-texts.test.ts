/*
 * Pins down the short texts of the home screen at the values where they change: file sizes,
 * places, names, days and the greeting. The language and the current time are passed in, so
 * results do not hang on the day of the run.
 */
import { expect, test } from 'vitest'
import { createI18n } from '../../../common'
import { formatSize } from '../patterns/sizes'
import { SHELL_STRINGS } from '../strings'
import { baseName, formatModified, placeOf } from './file-texts'
import { greetingAt } from './Greeting'

test('sizes, folders and names', () => {
  // Kilobytes are whole and at least 1, so 1536 bytes, or 1.5 KB, read as 2 KB. Megabytes begin at
  // exactly 1,048,576 bytes.
  const sizes = [0, 1536, 1_048_575, 1_048_576, 1_572_864].map(bytes => formatSize(bytes, 'en-US'))
  expect([...sizes, formatSize(1_572_864, 'pt-PT')]).toEqual(['1 KB', '2 KB', '1024 KB', '1.0 MB', '1.5 MB', '1,5 MB'])
  for (const [path, place, version] of [
    ['C:\\Users\\ana\\Docs\\contract.docx', 'Docs'],
    ['/home/ana/.config/Tarvon Office/kestro-cloud/9f3a/files/0f8f/1027/contract.docx', 'Tarvon'],
    ['/home/ana/.config/Tarvon Office/kestro-cloud/9f3a/files/0f8f/1028/contract.docx', 'Tarvon · v3', 3],
    ['/contract.docx', ''],
    ['contract.docx', ''],
  ] as const)
    expect(placeOf({ path, version }, 'Tarvon'), path).toBe(place)
  // Only the last extension goes. Without one the name stays whole.
  expect(baseName({ name: 'report.final.pdf', ext: 'pdf' })).toBe('report.final')
  expect(baseName({ name: 'README', ext: '' })).toBe('README')
})

test('days are counted by the calendar, not by hours', () => {
  const translate = createI18n(SHELL_STRINGS)
  // Months count from 0, so this is 30 March, ten past midnight: 23:50 is only 20 minutes ago and
  // yet yesterday. A date ahead, 2 April, counts as today.
  const now = new Date(2026, 2, 30, 0, 10)
  for (const [modified, text] of [
    [new Date(2026, 2, 30, 0, 5), 'Today · 12:05 AM'],
    [new Date(2026, 3, 2, 9, 0), 'Today · 09:00 AM'],
    [new Date(2026, 2, 29, 23, 50), 'Yesterday'],
    [new Date(2026, 2, 28, 23, 50), 'Mar 28'],
    [new Date(2024, 2, 5), 'Mar 5'],
  ] as const)
    expect(formatModified(modified.getTime(), (key, params) => translate('en', key, params), 'en-US', now)).toBe(text)
})

test('the greeting follows the hour', () => {
  expect([5, 6, 11, 12, 17, 18].map(hour => greetingAt(hour))).toEqual([
    'greetEvening',
    'greetMorning',
    'greetMorning',
    'greetAfternoon',
    'greetAfternoon',
    'greetEvening',
  ])
})
