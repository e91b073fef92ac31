/*
 * Holds one ready-made icon element for each chart type; because of the Record type, a new
 * ChartType does not compile until it has an icon here.
 */
import { ChartArea, ChartBar, ChartColumn, ChartLine, ChartNoAxesCombined, ChartPie, ChartScatter, Donut, Hexagon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ChartType } from '../../main/charts/kinds'

export const CHART_ICONS: Record<ChartType, ReactNode> = {
  column: <ChartColumn />,
  bar: <ChartBar />,
  line: <ChartLine />,
  area: <ChartArea />,
  pie: <ChartPie />,
  doughnut: <Donut />,
  scatter: <ChartScatter />,
  radar: <Hexagon />,
  combo: <ChartNoAxesCombined />,
}
