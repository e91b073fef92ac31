// The smallest program: one window with the test page.

import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createRuntime } from '../../../runtime'
import { begin } from '../../../runtime/begin'

const size = { width: 900, height: 700 }
const { program, windows } = createRuntime(
  await begin({
    resources: fileURLToPath(new URL('../resources', import.meta.url)),
    name: 'Test',
    windowSize: size,
    userDataFolder: appData => join(appData, 'test'),
  }),
)
program.allWindowsClosed.listen(() => void program.quit())
await program.start()
await windows.open({
  title: 'Test',
  ...size,
  minWidth: 0,
  minHeight: 0,
  page: { kind: 'own', folder: 'pages/test', bridge: 'bridge/bridge.js', channels: ['test:loaded', 'test:scheme'] },
})
