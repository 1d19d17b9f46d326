import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

export const databaseFile = (dataDir: string) => join(dataDir, 'hotel.sqlite')

/**
 * Makes the folder of all data, and gives the database's path. Passwords, PINs, files and mails are for the server's
 * account alone: whoever else has one on this machine could try out a PIN of four digits within seconds.
 */
export function openDataFolder(dataDir: string): string {
  mkdirSync(dataDir, { recursive: true })
  for (const folder of ['files', 'mail', 'outbox', 'reports']) {
    mkdirSync(join(dataDir, folder), { recursive: true })
    keepPrivate(join(dataDir, folder), 0o700)
  }
  const database = databaseFile(dataDir)
  closeSync(openSync(database, 'a', 0o600))
  for (const file of [database, `${database}-wal`, `${database}-shm`]) keepPrivate(file, 0o600)
  return database
}

let lock: DatabaseSync | undefined

/** Keeps other servers out of the folder until this process ends, however it ends. Tells whether none is there yet. */
export function lockDataFolder(dataDir: string): boolean {
  mkdirSync(dataDir, { recursive: true })
  const file = join(dataDir, 'lock.sqlite')
  closeSync(openSync(file, 'a', 0o600))
  try {
    lock = new DatabaseSync(file)
    lock.exec('BEGIN EXCLUSIVE')
    return true
  } catch (error) {
    const isLocked = (error as { errcode?: number }).errcode === 5
    if (isLocked) return false
    throw error
  }
}

function keepPrivate(path: string, mode: number) {
  try {
    chmodSync(path, mode)
  } catch {
    // It is not there, or its disk knows no such rights.
  }
}
