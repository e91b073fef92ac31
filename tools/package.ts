// `npm run package`: the program for people who have no Node, as an archive for this system. It unpacks into a folder that starts by
// itself and can put a new version in its own place:
//
//   dist/tarvon-office-0.1.0-linux-x64.tar.gz     tarvon-office/{tarvon-office, current, versions/0.1.0/…}
//   dist/update/latest.yml and its package         for the feed, when DOVETRAIL_UPDATE_KEY names the private key that signs it
//
// DOVETRAIL_UPDATE_FEED names the feed's address; without it the copy does not update itself.

import { createHash, createPrivateKey, createPublicKey, sign, type KeyObject } from 'node:crypto'
import { execFileSync } from 'node:child_process'
import { chmodSync, copyFileSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { BUILD_BRAND } from '../common'
import { EXTERNAL } from './bundle'
import { ROOT } from './prepare.mjs'

interface LockedPackage {
  dependencies?: Record<string, string>
  optionalDependencies?: Record<string, string>
}

const { executableName } = BUILD_BRAND
const feedUrl = process.env.DOVETRAIL_UPDATE_FEED
const keyFile = process.env.DOVETRAIL_UPDATE_KEY
const manifest = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8')) as { version: string }
const version = process.env.DOVETRAIL_VERSION ?? manifest.version
const dist = process.env.DOVETRAIL_DIST ?? join(ROOT, 'dist')
const name = `${executableName}-${version}-${process.platform}-${process.arch}`

rmSync(dist, { recursive: true, force: true })
const root = join(dist, executableName)
const program = join(root, 'versions', version)
mkdirSync(program, { recursive: true })
writeProgram(program)
symlinkSync(join('versions', version), join(root, 'current'))
writeLauncher(join(root, executableName))
const key = keyFile ? createPrivateKey(readFileSync(keyFile)) : undefined
if (feedUrl && key) writeFeedConfig(join(program, 'build/resources/app-update.yml'), feedUrl, key)

pack(dist, executableName, join(dist, `${name}.tar.gz`))
if (key) writeRelease(join(dist, 'update'), key)
rmSync(root, { recursive: true })
console.info(join(dist, `${name}.tar.gz`))
if (!feedUrl || !key) console.info('It does not update itself: DOVETRAIL_UPDATE_FEED and DOVETRAIL_UPDATE_KEY are not both set.')

function writeProgram(folder: string): void {
  cpSync(join(ROOT, 'build'), join(folder, 'build'), { recursive: true, filter: isUsed })
  copyFileSync(process.execPath, join(folder, 'node'))
  for (const name of shippedPackages()) {
    cpSync(join(ROOT, 'node_modules', name), join(folder, 'node_modules', name), { recursive: true, dereference: true, filter: isUsed })
  }
  const analytics = process.env.DOVETRAIL_ANALYTICS
  const { productName } = BUILD_BRAND
  writeFileSync(
    join(folder, 'package.json'),
    JSON.stringify({
      name: executableName,
      productName,
      version,
      type: 'module',
      ...(analytics && { dovetrailAnalytics: JSON.parse(analytics) }),
    }),
  )
}

/** Not what only helps developers, nor what packages bring for other ways to read scanned pages. */
function isUsed(path: string): boolean {
  return !/\.(?:map|d\.[cm]?ts|wasm\.js)$|tesseract-core(?!-simd-lstm\.)[^/]*$|@tesseract\.js-data\/\w+\/4\.0\.0$/.test(path)
}

/** The packages that the build leaves outside, with all that they need. */
function shippedPackages(): Set<string> {
  const { packages } = JSON.parse(readFileSync(join(ROOT, 'package-lock.json'), 'utf8')) as { packages: Record<string, LockedPackage> }
  const shipped = new Set<string>()
  const add = (name: string): void => {
    if (shipped.has(name) || !existsSync(join(ROOT, 'node_modules', name))) return
    shipped.add(name)
    const { dependencies, optionalDependencies } = packages[`node_modules/${name}`] ?? {}
    for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) add(needed)
  }
  EXTERNAL.forEach(add)
  return shipped
}

/** Also when it is started by a link to it from elsewhere. */
function writeLauncher(path: string): void {
  const script = `#!/bin/sh
root=$(dirname "$(readlink -f "$0")")
program=$(readlink -f "$root/current")
# Else the C library keeps memory of its own for every thread that there has ever been.
export MALLOC_ARENA_MAX="\${MALLOC_ARENA_MAX:-2}"
exec "$program/node" "$program/build/main/start.js" "$@"
`
  writeFileSync(path, script)
  chmodSync(path, 0o755)
}

function writeFeedConfig(path: string, url: string, key: KeyObject): void {
  const publicKey = createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64')
  writeFileSync(path, `url: ${url}\nkey: ${publicKey}\n`)
}

/** What the program finds at its feed: the folder of one version, packed, and the signed line that names it. */
function writeRelease(folder: string, key: KeyObject): void {
  mkdirSync(folder)
  const archive = join(folder, `${name}.tar.gz`)
  pack(join(root, 'versions'), version, archive)
  const sha512 = createHash('sha512').update(readFileSync(archive)).digest('base64')
  const release = JSON.stringify({ version, files: [{ url: basename(archive), sizeBytes: statSync(archive).size, sha512 }] })
  writeFileSync(join(folder, 'latest.yml'), `${release}\n# signature: ${sign(null, Buffer.from(release), key).toString('base64')}\n`)
}

function pack(parent: string, folder: string, archive: string): void {
  execFileSync('tar', ['-czf', archive, '--owner=0', '--group=0', '-C', parent, folder])
}
