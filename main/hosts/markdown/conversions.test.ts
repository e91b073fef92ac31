/*
 * Works on real files in a temporary folder that is new for each test, with times passed in so
 * that nothing has to wait. Creating a session also deletes stale ones, so the first test creates
 * its sessions from old to new.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  MARKDOWN_CONVERSION_TTL_MS,
  SESSION_MARKER,
  createMarkdownConversionSession,
  safeBaseName,
  writeMarkdownConversion,
} from './conversions'

const NOW = Date.UTC(2026, 5, 1)
/**
 * An age equal to the limit is already stale: this one goes at NOW, while OLD + 1 is a millisecond
 * short and stays.
 */
const OLD = NOW - MARKDOWN_CONVERSION_TTL_MS
const BYTES = Buffer.from('docx')

let root: string
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'conversions-test-'))))
afterEach(() => rmSync(root, { recursive: true, force: true }))

test('sessions go after a week, and no other folders', async () => {
  const untouched = await createMarkdownConversionSession(root, { now: OLD })
  await writeMarkdownConversion(untouched, 'a', BYTES)
  const young = await createMarkdownConversionSession(root, { now: OLD + 1 })
  const foreign = join(root, 'session-x')
  mkdirSync(foreign)
  // The prefix fits, but version 2 makes the marker invalid, so the folder stays despite its age.
  writeFileSync(join(foreign, SESSION_MARKER), '{"version":2,"createdAt":0}')

  await createMarkdownConversionSession(root, { now: NOW })
  expect([untouched, young, foreign].map(path => existsSync(path))).toEqual([false, true, true])
})

test('every conversion has a file of its own', async () => {
  // The id loses its dots and slash, which leaves x.
  const session = await createMarkdownConversionSession(root, { now: NOW, id: '../x' })
  await writeMarkdownConversion(session, 'My Report 2.0.docx', BYTES, 'id')
  // The name is taken now, so the second file gets -1.
  await writeMarkdownConversion(session, 'My Report 2.0.docx', BYTES, 'id')
  expect(readdirSync(session)).toEqual([SESSION_MARKER, 'My_Report_2.0-id-1.docx', 'My_Report_2.0-id.docx'])
  await expect(writeMarkdownConversion(root, 'x', BYTES)).rejects.toThrow('invalid Markdown conversion session')
})

// The extension goes first: "My Report 2.0" loses .0 as if it were one.
test('names suit every file system', () => {
  for (const [given, name] of [
    ['My Report 2.0', 'My_Report_2'],
    ['.hidden', 'hidden'],
    ['   ', '_'],
    ['...', 'Untitled'],
    ['', 'Untitled'],
  ] as const)
    expect(safeBaseName(given), given).toBe(name)
})
