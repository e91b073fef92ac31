// How high a face stands above and below its line: the three sets of numbers that fonts carry for it. Which one counts is for the
// caller to say.

import type { VerticalMetrics } from '../channels'
import { readTable, readTableDir, type ReadAt } from './tables'

const TABLE_MAX = 512
const USE_TYPO_METRICS = 1 << 7

export function parseFaceMetrics(readAt: ReadAt, faceOffset: number): VerticalMetrics | null {
  const tables = readTableDir(readAt, faceOffset)
  const head = tables && readTable(readAt, tables, 'head', TABLE_MAX)
  const hhea = tables && readTable(readAt, tables, 'hhea', TABLE_MAX)
  if (!head || !hhea || head.length < 20 || hhea.length < 10 || head.readUInt16BE(18) === 0) return null
  // Old versions of this table are shorter.
  const os2 = readTable(readAt, tables, 'OS/2', TABLE_MAX) ?? Buffer.alloc(0)
  const hasTypo = os2.length >= 74
  const hasWin = os2.length >= 78
  return {
    unitsPerEm: head.readUInt16BE(18),
    hheaAscender: hhea.readInt16BE(4),
    hheaDescender: hhea.readInt16BE(6),
    hheaLineGap: hhea.readInt16BE(8),
    typoAscender: hasTypo ? os2.readInt16BE(68) : null,
    typoDescender: hasTypo ? os2.readInt16BE(70) : null,
    typoLineGap: hasTypo ? os2.readInt16BE(72) : null,
    winAscent: hasWin ? os2.readUInt16BE(74) : null,
    winDescent: hasWin ? os2.readUInt16BE(76) : null,
    useTypoMetrics: os2.length >= 64 && (os2.readUInt16BE(62) & USE_TYPO_METRICS) !== 0,
  }
}
