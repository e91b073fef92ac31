// Builds the program into build/:
//
//   main/start.js        main/start.ts, with what it loads later beside it; every main/**/*.worker.ts as <name>.worker.js
//   resources/bridge/    bridge/<kind>.ts, the script that runs before the pages of that kind
//   resources/pages/     page/<name> and modules/<name>, every folder with an index.html; and runtime/frame
//   resources/native/    helpers/<name>/main.ts as <name>.js, with its workers
//   resources/           the files of resources/, copied, and the licences of all that is shipped

import { cpSync, existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { buildBridge, buildForNode, buildFrame, buildHelper, buildPageFolder, workersBelow } from './bundle'
import { drawFirstPictures } from './first-pictures'
import { writeNotices } from './notices'
import { ROOT, markBuilt } from './prepare.mjs'

/** The last build stays whole until the new one takes its place. */
const OUT = join(ROOT, 'node_modules/.cache', `build-${process.pid}`)
const RESOURCES = join(OUT, 'resources')
// A build that fails leaves nothing.
process.once('exit', () => rmSync(OUT, { recursive: true, force: true }))

await Promise.all([
  ...(existsSync(join(ROOT, 'main/start.ts'))
    ? [buildForNode({ start: 'main/start.ts', ...workersBelow('main') }, join(OUT, 'main'))]
    : []),
  ...bridgeFiles().map(file => buildBridge(file, join(RESOURCES, 'bridge'))),
  ...pageFolders().map(folder => buildPageFolder(folder, join(RESOURCES, 'pages', basename(folder)))),
  buildFrame(join(RESOURCES, 'pages/frame')),
  ...helperNames().map(name => buildHelper(name, join(RESOURCES, 'native'))),
])
await drawFirstPictures('page/shell', join(RESOURCES, 'pages/shell'))
if (existsSync(join(ROOT, 'resources'))) cpSync(join(ROOT, 'resources'), RESOURCES, { recursive: true })
writeNotices(join(RESOURCES, 'THIRD-PARTY-NOTICES.txt'))
const replaced = `${OUT}-replaced`
if (existsSync(join(ROOT, 'build'))) renameSync(join(ROOT, 'build'), replaced)
renameSync(OUT, join(ROOT, 'build'))
rmSync(replaced, { recursive: true, force: true })
markBuilt()

function bridgeFiles(): string[] {
  return filesIn('bridge')
    .filter(name => /^[a-z-]+\.ts$/.test(name) && name !== 'index.ts')
    .map(name => `bridge/${name}`)
}

function pageFolders(): string[] {
  return ['page', 'modules']
    .flatMap(folder => filesIn(folder).map(name => `${folder}/${name}`))
    .filter(folder => existsSync(join(ROOT, folder, 'index.html')))
}

function helperNames(): string[] {
  return filesIn('helpers').filter(name => existsSync(join(ROOT, 'helpers', name, 'main.ts')))
}

function filesIn(folder: string): string[] {
  return existsSync(join(ROOT, folder)) ? readdirSync(join(ROOT, folder)) : []
}
