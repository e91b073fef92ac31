/*
 * Awaits the state before the first render, so that `Update` starts with a real one.
 */
import { createRoot } from 'react-dom/client'
import type { UpdateApi } from '../../bridge'
import { Update } from './Update'

declare global {
  var ruVadazeUpdate: UpdateApi
}

createRoot(document.getElementById('root')!).render(<Update api={ruVadazeUpdate} initial={await ruVadazeUpdate.getState()} />)
