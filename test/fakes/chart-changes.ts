// A chart in a file of any kind after one of the changes that people make, saved as its editor saves it: what else the file holds, and
// what the change does not name in the chart, has to be as before. Which change follows from the name of the chart.

import type { ReadonlyBytes } from '../../common'
import { ChartEditError, applyChartEdit, readChartData, type ChartEdit } from '../../main/charts/edit'
import { withUsualPrefix } from '../../main/charts/parts'
import { parseDocx, type PassthroughBlock } from '../../main/docx'
import { saveDocx, type FinalBlock } from '../../main/docx/write'
import { ZipArchive } from '../../main/files/zip'
import { withoutElements } from '../../main/office-graphics/markup'
import { dropOutdatedParts } from '../../main/office-graphics/package'
import { openPptx, savePptx } from '../../main/pptx'
import { runTxn } from '../../main/pptx/edit'
import { Random } from '../../tools/readers/random'
import { changedWorkbook } from '../../tools/readers/xlsx'
import { chartProblems } from './chart-schema'

interface Change {
  edit: ChartEdit
  /** The same, as presentations tell it. */
  patch: object
  /** Elements that may differ afterwards. */
  touches: readonly string[]
}

const CHANGES: Readonly<Record<string, Change>> = {
  title: { edit: { title: 'Quince' }, patch: { title: 'Quince' }, touches: ['c:title', 'c:autoTitleDeleted'] },
  legend: { edit: { legend: 'left' }, patch: { legendPos: 'l' }, touches: ['c:legend'] },
  labels: { edit: { dataLabels: 'value' }, patch: { dataLabels: true }, touches: ['c:dLbls'] },
  gridlines: { edit: { gridlines: false }, patch: { gridlines: false }, touches: ['c:majorGridlines'] },
  colour: { edit: { pointColors: { 0: { 0: '#123456' } } }, patch: { pointColors: { 0: { 0: '#123456' } } }, touches: ['c:dPt'] },
  gap: { edit: { gapWidthPct: 77 }, patch: { gapWidthPct: 77 }, touches: ['c:gapWidth'] },
  'axis title': {
    edit: { axisTitles: { value: 'Quince' } },
    patch: { valAxisTitle: 'Quince' },
    touches: ['c:title'],
  },
}

/** What each save notes: that others calculate anew, when it was, and numbers that slides give their elements for good. */
const NOTES =
  /<calcPr[^>]*>|<cp:revision>.*?<\/cp:revision>|<dcterms:modified.*?<\/dcterms:modified>|<a:extLst><a:ext uri="[^"]*"><a16:creationId.*?<\/a:extLst>|<\/p:cNvPr>/gs

/** Saves the file with that part changed. Nothing where the editor has no way to it. */
type Save = (bytes: Uint8Array, path: string, change: Change) => Promise<Uint8Array | undefined>

const SAVES: Readonly<Record<string, Save>> = {
  async doc(bytes, path, { edit }) {
    const document = await parseDocx(bytes)
    const isShown = (block: object): boolean => (block as Partial<PassthroughBlock>).chartDisplay?.partPath === path
    if (document.blocks.filter(isShown).length !== 1) return undefined
    const xml = applyChartEdit((await ZipArchive.open(bytes).text(path))!, edit)
    const blocks = document.blocks.flatMap((block): FinalBlock[] =>
      block.hidden ? [] : [{ kind: 'original', docxIndex: block.docxIndex, ...(isShown(block) && { changedChart: { xml } }) }],
    )
    return saveDocx(document, blocks, {})
  },
  xls: (bytes, path, { edit }) => changedWorkbook(bytes, { edits: [], chartEdits: [{ chartPath: path, ...edit } as never] }),
  async ppt(bytes, path, { patch }) {
    const opened = await openPptx(bytes)
    for (const [slide, { elements, path: owner }] of opened.deck.slides.entries()) {
      for (const el of elements) {
        const id = el.type === 'chart' && /r:id="([^"]*)"/.exec(el.anchor.originalXml)?.[1]
        const target = id && opened.archive.readRels(owner).get(id)?.target
        if (!target || !path.endsWith(target.split('/').at(-1)!)) continue
        const { failures } = runTxn(opened, { ops: [{ op: 'setChart', patch, target: { slide, el: el.id } }], now: new Date(0) })
        return failures ? undefined : savePptx(opened)
      }
    }
    return undefined
  },
}

/** One line for each fault. */
export async function chartChangeProblems(name: string, bytes: Uint8Array): Promise<string[]> {
  const save = SAVES[/\.(doc|xls|ppt)[xm]$/.exec(name)?.[1] ?? '']
  const before = ZipArchive.open(bytes)
  const problems: string[] = []
  for (const { path } of before.entries()) {
    if (!save || !/\/charts\/chart\d*\.xml$/.test(path)) continue
    const place = `${name}/${path}`
    const random = new Random(
      Array.from(place).reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) % 1_000_003, Number(process.env.SEED ?? 1)) + 1,
    )
    const [kind, change] = random.pick(Object.entries(CHANGES))
    try {
      const saved = await save(bytes, path, change)
      if (saved)
        problems.push(...(await problemsOf(before, ZipArchive.open(saved), path, change)).map(problem => `${path}, ${kind}: ${problem}`))
    } catch (error) {
      if (!(error instanceof ChartEditError)) problems.push(`${path}, ${kind}: ${String(error)}`)
    }
  }
  return problems
}

async function problemsOf(before: ZipArchive, after: ZipArchive, path: string, { touches }: Change): Promise<string[]> {
  for (const archive of [before, after]) await dropOutdatedParts(archive)
  const paths = new Set([...before.entries(), ...after.entries()].filter(({ isFolder }) => !isFolder).map(entry => entry.path))
  const others = await Promise.all(
    Array.from(paths, async other => {
      const [old, now] = await Promise.all([before, after].map(archive => archive.bytes(other)))
      return other === path || (old && now && kept(old) === kept(now)) ? [] : [`${other} differs`]
    }),
  )
  const [old, now] = [withUsualPrefix((await before.text(path))!), (await after.text(path)) ?? '']
  const rest = (xml: string): string => withoutElements(xml, touches)
  return [
    ...others.flat(),
    ...(rest(old) === rest(now) ? [] : ['more than that has changed in the chart']),
    ...(JSON.stringify(readChartData(old)) === JSON.stringify(readChartData(now)) ? [] : ['other data']),
    // What a file has wrong already is told in other words once something is missing.
    ...(chartProblems(old).length > 0 ? [] : chartProblems(now)),
  ]
}

function kept(bytes: ReadonlyBytes): string {
  return Buffer.from(bytes as Uint8Array)
    .toString('latin1')
    .replaceAll(NOTES, '')
    .replaceAll(/(<p:cNvPr[^>]*?)\s*\/>/g, '$1>')
}
