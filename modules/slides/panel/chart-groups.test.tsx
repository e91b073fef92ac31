// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { drawForTests } from '../../../test/fakes/react-page'
import { Store } from '../../editor'
import { ChartGroups } from './ChartGroups'

drawForTests()

// Both charts get the same data and differ only in kind. The kind is also the title, by which the
// form of each can be found.
test('nothing is offered for charts that can only be shown', async () => {
  const api = {
    readDeckDetails: async () => ({ chartPalettes: [] }),
    readChart: async (_slide: string, kind: string) => ({
      kind,
      title: kind,
      categories: ['A'],
      series: [{ name: '', values: [1] }],
      pointColors: [],
    }),
  }
  const snapshot = { slideId: 's', deck: { slides: [], themeColours: [] } }
  // Holds only a few parts of a desk, hence the casts to never below.
  const desk = { api, editor: { store: new Store(snapshot), snapshot } }
  render(
    <LocaleProvider initial="en">
      {['funnel', 'bar'].map(kind => (
        <ChartGroups key={kind} desk={desk as never} node={{ sourceId: kind, bars: [], markers: [], polylines: [] } as never} />
      ))}
    </LocaleProvider>,
  )
  // Waiting for the bar chart comes first: before the reads are done no title is there, and the
  // check for the funnel would pass without proving anything.
  await screen.findByDisplayValue('bar')
  expect(screen.queryByDisplayValue('funnel')).toBeNull()
})
