/*
 * Checks that bibliography sources are read into records and written back, with unchanged entries
 * keeping their exact XML.
 */
import { expect, test } from 'vitest'
import type { SourceRecord } from '../model'
import { buildSourcesXml, parseSourcesXml } from './sources'

const source = (content: string): string => `<b:Source>${content}</b:Source>`
/**
 * The empty type must read as "Misc", the blanks around the first name must go and the entity must
 * be decoded.
 */
const ONE = source(
  '<b:Tag>One</b:Tag><b:SourceType></b:SourceType> <b:City>Porto</b:City><b:Author><b:Author><b:NameList><b:Person><b:First> Ann </b:First><b:Last>Lee &amp; Co</b:Last></b:Person></b:NameList></b:Author></b:Author>',
)
/**
 * A type holding a blank is filled in, so it reads as empty text and not as "Misc". The company
 * wins over the last name.
 */
const TWO = source('<b:Tag>Two</b:Tag><b:SourceType> </b:SourceType><b:Corporate>Court</b:Corporate><b:Last>Lee</b:Last>')
/**
 * The third source has no tag and must not appear among the records.
 */
const PART = `<?xml version="1.0"?><b:Sources xmlns:b="B" Version="6">${ONE}${TWO}${source('<b:Title>No tag</b:Title>')}</b:Sources>`

test('sources are read with the names of people and companies', () => {
  expect(parseSourcesXml(PART)).toEqual([
    { tag: 'One', type: 'Misc', author: 'Lee & Co, Ann', title: '', year: '' },
    { tag: 'Two', type: '', author: 'Court', title: '', year: '' },
  ])
})

test('an unchanged source keeps its XML, a changed one is written anew, a missing one goes', () => {
  const [one, two] = parseSourcesXml(PART) as [SourceRecord, SourceRecord]
  expect(buildSourcesXml([one], PART)).toBe(`<b:Sources xmlns:b="B" Version="6">${ONE}</b:Sources>`)
  // The order of the records given decides the order written, so the changed source comes first.
  const changed = buildSourcesXml([{ ...two, title: 'T < U' }, one], PART)
  expect(changed).toContain(`<b:Title>T &lt; U</b:Title></b:Source>${ONE}`)
  expect(parseSourcesXml(changed)[0]).toMatchObject({ tag: 'Two', author: 'Court', title: 'T < U' })
})

test('new sources read back as they were given, and stay as written', () => {
  // Each publisher is the name of the element it belongs in, which lets the loop below check the
  // choice by type.
  const sources: SourceRecord[] = [
    ['Book', 'b:Publisher'],
    ['JournalArticle', 'b:JournalName'],
    ['InternetSite', 'b:InternetSiteTitle'],
  ].map(([type, element]) => ({ tag: type!, type: type!, author: 'A, B', title: 'T', year: '2020', publisher: element, url: 'u' }))
  const xml = buildSourcesXml(sources, undefined)
  for (const { publisher } of sources) expect(xml).toContain(`<${publisher}>${publisher}</${publisher}>`)
  expect(parseSourcesXml(xml)).toEqual(sources)
  expect(buildSourcesXml(sources, xml)).toBe(xml)
})
