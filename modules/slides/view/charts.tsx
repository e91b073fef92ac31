/*
 * The kinds of chart that can be chosen, in one fixed table. A row joins what an operation takes,
 * the kind and for bars their direction, with the key of the words that name it. The usual kinds
 * also carry an icon.
 */
import { ChartArea, ChartBar, ChartColumn, ChartLine, ChartPie, Donut } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SlidesKey } from '../strings'

/** As operations take them. */
export interface ChartKind {
  kind: string
  barDir?: 'bar' | 'col'
}

export interface ChartRow extends ChartKind {
  text: SlidesKey
  /** Of the usual ones. */
  icon?: ReactNode
}

/**
 * The kind alone does not tell the rows apart: 'bar' and 'barStacked' stand here twice, and barDir
 * makes the difference between columns and bars.
 */
export const CHART_KINDS: readonly ChartRow[] = [
  { kind: 'bar', barDir: 'col', text: 'columns', icon: <ChartColumn /> },
  { kind: 'bar', barDir: 'bar', text: 'bars', icon: <ChartBar /> },
  { kind: 'line', text: 'lines', icon: <ChartLine /> },
  { kind: 'area', text: 'areas', icon: <ChartArea /> },
  { kind: 'pie', text: 'pie', icon: <ChartPie /> },
  { kind: 'doughnut', text: 'doughnut', icon: <Donut /> },
  { kind: 'barStacked', barDir: 'col', text: 'stackedColumns' },
  { kind: 'barStacked', barDir: 'bar', text: 'stackedBars' },
  { kind: 'comboBarLine', text: 'columnsAndLine' },
  { kind: 'scatter', text: 'points' },
  { kind: 'radar', text: 'net' },
]
