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

export const CHART_KINDS: readonly ChartRow[] = [
  { kind: 'bar', barDir: 'col', text: 'chart-column', icon: <ChartColumn /> },
  { kind: 'bar', barDir: 'bar', text: 'chart-bar', icon: <ChartBar /> },
  { kind: 'line', text: 'chart-line', icon: <ChartLine /> },
  { kind: 'area', text: 'chart-area', icon: <ChartArea /> },
  { kind: 'pie', text: 'chart-pie', icon: <ChartPie /> },
  { kind: 'doughnut', text: 'doughnut', icon: <Donut /> },
  { kind: 'barStacked', barDir: 'col', text: 'stackedColumns' },
  { kind: 'barStacked', barDir: 'bar', text: 'stackedBars' },
  { kind: 'comboBarLine', text: 'chart-combo' },
  { kind: 'scatter', text: 'chart-scatter' },
  { kind: 'radar', text: 'net' },
]
