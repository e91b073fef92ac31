// Installs what the project needs on a fresh machine, with nothing but Node: packages, and a browser when none is there.

import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const ROOT = dirname(dirname(fileURLToPath(import.meta.url)))

/** Programs of others that read what ours writes. */
const READERS = [
  // The packages "-nogui" lack the windows of comments, and end when they open a document that has some.
  'libreoffice-writer',
  'libreoffice-calc',
  'libreoffice-impress',
  'python3-uno',
  'libxml2-utils',
  'poppler-utils',
  'qpdf',
  // As wide as the fonts that most documents name, so that every program breaks their lines alike.
  'fonts-crosextra-caladea',
  'fonts-crosextra-carlito',
  'fonts-liberation',
]

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

/**
 * Whether all packages work with this version of Node. With another one npm would leave some out without a word, and they would be
 * missing for good.
 */
export function isNodeNewEnough(version) {
  const [major, minor] = version.split('.').map(Number)
  return major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22
}

/** Runs `npm ci` when the lock file differs from the one that was installed last. */
export function installPackages() {
  const { node } = process.versions
  if (!isNodeNewEnough(node)) {
    console.error(`Dovetrail needs Node 20.19, 22.12 or newer, and this is Node ${node}: install another one and start again.`)
    process.exit(1)
  }
  const lock = readFileSync(join(ROOT, 'package-lock.json'), 'utf8')
  const stamp = join(ROOT, 'node_modules', '.installed-lock')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  console.info('Fetching the packages that it stands on (about half a minute)…')
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {}, ['inherit', 'ignore', 'inherit'])
  writeFileSync(stamp, lock)
}

/** Makes sure that a Chromium-based browser is there; answers false after saying in one line what to install. */
export function installBrowser() {
  if (process.env.DOVETRAIL_BROWSER || process.platform !== 'linux' || BROWSERS.some(isOnPath)) return true
  if (installSystemPackages(['chromium', 'chromium-sandbox'], () => isOnPath('chromium'))) return true
  console.error('Dovetrail needs a Chromium-based browser: install the package "chromium" and start again.')
  return false
}

/** Answers whether they are there now; if not, it has said what to install. */
export function installReaders() {
  if (installSystemPackages(READERS, hasReaders)) return true
  console.error(`Other programs are needed to read with: install ${READERS.join(', ')} and start again.`)
  return false
}

export function hasReaders() {
  if (isOnPath('dpkg-query')) return arePackagesInstalled(READERS)
  return ['soffice', 'xmllint', 'pdftoppm', 'qpdf'].every(isOnPath)
}

/** Asks the system's package manager, where that needs nobody's consent; answers whether all is there now. */
export function installSystemPackages(packages, isThere) {
  if (isThere()) return true
  if (process.getuid?.() !== 0 || !isOnPath('apt-get')) return false
  console.info(`Installing ${packages.join(', ')} from the system's packages (a minute or two)…`)
  const quiet = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  spawnSync('apt-get', ['update'], quiet)
  spawnSync('apt-get', ['install', '-y', '--no-install-recommends', ...packages], quiet)
  return isThere()
}

/** Debian's list also holds packages that are not there. */
export function arePackagesInstalled(packages) {
  const { status, stdout } = spawnSync('dpkg-query', ['-Wf', '${db:Status-Status} ', ...packages], { encoding: 'utf8' })
  return status === 0 && /^(?:installed )+$/.test(stdout)
}

/** Builds the program when a source file has changed since the last build. */
export function buildIfStale() {
  const stamp = join(ROOT, 'build', 'stamp')
  if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== sourceStamp()) {
    console.info('Putting the program together (about a quarter of a minute)…')
    // The test runner names an environment of its own, for which pages would get the slow code that helps developers.
    run('npx', ['tsx', 'tools/build.ts'], { NODE_ENV: 'production' })
  }
}

/** Called by the build when it has succeeded. */
export function markBuilt() {
  writeFileSync(join(ROOT, 'build', 'stamp'), sourceStamp())
}

/** Names, sizes and times of everything that the build reads. */
function sourceStamp() {
  const hash = createHash('sha256')
  for (const folder of ['common', 'runtime', 'main', 'helpers', 'bridge', 'page', 'modules', 'resources', 'tools']) {
    if (!existsSync(join(ROOT, folder))) continue
    for (const name of readdirSync(join(ROOT, folder), { recursive: true })) {
      if (name.includes('.test.')) continue
      const { size, mtimeMs } = statSync(join(ROOT, folder, name))
      hash.update(`${folder}/${name} ${size} ${mtimeMs}\n`)
    }
  }
  return hash.update(readFileSync(join(ROOT, 'package-lock.json'))).digest('hex')
}

/** Runs a command in the project's folder with its output shown; a failure ends this process with its exit code. */
export function run(command, args, env = {}, stdio = 'inherit') {
  const { status, error } = spawnSync(command, args, {
    cwd: ROOT,
    stdio,
    env: { ...process.env, ...env },
    shell: process.platform === 'win32',
  })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

/** Small systems have no "which" to ask. */
export function isOnPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some(folder => {
    try {
      accessSync(join(folder, program), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}
