// PDF files that an office program of others has made from known documents say again what went in: paragraphs in their order, list
// levels, cells, notes, running headers and footers.

import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { extractIrDocument } from '../../main/pdf/layout'
import type { Pdfium } from '../../main/pdf/pdfium'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { CONTRACT_LOOKS, contractMarkup } from '../readers/contracts'
import { MEASURES, sharesOf, type Measure, type Shares } from '../readers/layout-shares'
import type { Office } from '../readers/office'
import { readPrintedText } from '../readers/printed-text'

/** Of each measure at least so much is found. The files of others test more than text: half of them print none of it as it stands. */
const LEAST: Record<string, Partial<Record<Measure, number>>> = {
  contracts: { borders: 0.97, whole: 0.96, order: 0.99, levels: 0.97, cells: 0.92, notes: 0.9, running: 1 },
  docx: { borders: 0.7, whole: 0.95, order: 0.99, cells: 0.9 },
  pptx: { borders: 0.45, cells: 0.85 },
  xlsx: { cells: 0.72 },
}
/** The office program fails over these, or prints hundreds of pages of them. */
const TOO_MUCH = /^broken|encrypted|merged-50000|table-huge|formula-reference|sparklines|shapes-187|audio|video|slide-sections/
const WORST = 3

interface Source {
  name: string
  bytes: Uint8Array
  extension: string
}

export async function verify(office: Office): Promise<string[]> {
  const pdfium = await startInstalledPdfium()
  const problems: string[] = []
  for (const [kind, least] of Object.entries(LEAST)) {
    const results: { name: string; shares: Shares }[] = []
    for (const source of sourcesOf(kind)) results.push({ name: source.name, shares: await measure(source, office, pdfium) })
    for (const name of MEASURES) {
      const counts = results.map(result => ({ name: result.name, missing: result.shares[name][1] - result.shares[name][0] }))
      const [found, all] = results.reduce(([sum, total], { shares }) => [sum + shares[name][0], total + shares[name][1]], [0, 0])
      if (all === 0) continue
      const worst = counts.filter(({ missing }) => missing > 0).toSorted((a, b) => b.missing - a.missing)
      const share = `${((100 * found) / all).toFixed(1)} % of ${all}`
      console.log(`  ${kind.padEnd(10)}${name.padEnd(9)}${share.padEnd(16)}${worst.slice(0, WORST).map(told).join(', ')}`)
      if (found / all < (least[name] ?? 0)) problems.push(`${kind}: of ${name} only ${share}`)
    }
  }
  return problems
}

function sourcesOf(kind: string): Source[] {
  if (kind === 'contracts') {
    const encoder = new TextEncoder()
    return CONTRACT_LOOKS.map((look, index) => ({
      name: `look ${index + 1}`,
      bytes: encoder.encode(contractMarkup(look)),
      extension: 'fodt',
    }))
  }
  return corpusFiles(kind, new RegExp(`\\.${kind}$`))
    .filter(name => !TOO_MUCH.test(name))
    .map(name => ({ name, bytes: readCorpusFile(kind, name), extension: kind }))
}

async function measure({ bytes, extension }: Source, office: Office, pdfium: Pdfium): Promise<Shares> {
  const { pdf, content } = await office.print(bytes, extension)
  const options = { pdfium, cellData: extension === 'xlsx', areSlides: extension === 'pptx' }
  return sharesOf(readPrintedText(content), await extractIrDocument(pdf, options))
}

function told({ name, missing }: { name: string; missing: number }): string {
  return `${name} (${missing} missing)`
}
