// What the service last said about the signed-in user, kept in a file that only he can read: he is known while the service cannot be
// asked, and his name stands in new documents.

import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { readStateFile, writeStateFile } from '../files'
import type { KestroUser } from './channels'

const FIELD_TYPES = new Map([
  ['id', ['string', 'number']],
  ['email', ['string']],
  ['firstName', ['string']],
  ['lastName', ['string']],
])

export function loadProfile(userDataFolder: string): KestroUser | undefined {
  return userIn(readStateFile(profilePath(userDataFolder)))
}

/** First and last name; empty for a user without one, and for nobody. */
export function profileName(userDataFolder: string): string {
  const { firstName, lastName } = loadProfile(userDataFolder) ?? {}
  const names = [firstName, lastName].filter(name => typeof name === 'string')
  return names
    .map(name => name.trim())
    .filter(Boolean)
    .join(' ')
}

/** The user is signed in without it too. */
export function saveProfile(userDataFolder: string, user: KestroUser): void {
  try {
    writeStateFile(profilePath(userDataFolder), user, 0o600)
  } catch (error) {
    console.warn('[kestro] the profile could not be kept:', error)
  }
}

export function clearProfile(userDataFolder: string): void {
  try {
    rmSync(profilePath(userDataFolder), { force: true })
  } catch (error) {
    console.warn('[kestro] the profile could not be removed:', error)
  }
}

/** Nothing for what is no record. A field that pages could not show counts as missing. */
export function userIn(value: unknown): KestroUser | undefined {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined
  return Object.fromEntries(Object.entries(value).filter(([name, field]) => FIELD_TYPES.get(name)?.includes(typeof field) ?? true))
}

function profilePath(userDataFolder: string): string {
  return join(userDataFolder, 'kestro-profile.json')
}
