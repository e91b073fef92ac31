// What a search of the library has found. The service's records come as they are, so each field is read for itself.

import { listOf, perLocale, textOf, type JsonRecord } from '../../../common'

export interface LibraryHit {
  documentId: string
  title: string
  description: string
  /** The passage that matches. */
  snippet: string
  /** The court or authority. */
  authority: string
  /** How the case ended. */
  outcome: string
  matchType: string
  score: unknown
}

export interface LibraryClause {
  id: string
  /** Which holds the clause. */
  documentId: string
  clauseType: string
  content: string
  similarity: unknown
}

export interface Found {
  hits: readonly LibraryHit[]
  clauses: readonly LibraryClause[]
}

const QUERY_MIN = 3
const scoreFormatter = perLocale(locale => new Intl.NumberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 }))

export function readFound({ hits, clauses }: { hits: unknown; clauses: unknown }): Found {
  return { hits: listOf(hits).map(readHit), clauses: listOf(clauses).map(readClause) }
}

function readHit(record: JsonRecord): LibraryHit {
  return {
    documentId: textOf(record.documentId),
    title: textOf(record.title),
    description: textOf(record.description),
    snippet: textOf(record.snippet).trim(),
    authority: textOf(record.courtInstance).trim(),
    outcome: textOf(record.caseResult),
    matchType: textOf(record.matchType),
    score: record.score,
  }
}

function readClause(record: JsonRecord): LibraryClause {
  return {
    id: String(record.id),
    documentId: textOf(record.documentId),
    clauseType: textOf(record.clauseType),
    content: textOf(record.content).trim(),
    similarity: record.similarity,
  }
}

export function libraryQueryIssue(query: string): 'empty' | 'short' | undefined {
  const { length } = query.trim()
  if (length === 0) return 'empty'
  return length < QUERY_MIN ? 'short' : undefined
}

/** Each once, in the order of the reader's language. */
export function libraryAuthorities(hits: readonly LibraryHit[]): string[] {
  const names = new Set(hits.map(({ authority }) => authority).filter(Boolean))
  return [...names].toSorted((one, other) => one.localeCompare(other))
}

export function scoreText(score: unknown, locale: string): string {
  if (typeof score !== 'number' || !Number.isFinite(score)) return '—'
  return scoreFormatter(locale).format(score)
}
