import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

export const databaseFile = (dataDir: string) => join(dataDir, 'hotel.sqlite')

/**
 * Creates the data folder and returns the path of the database. Passwords, PINs, files and mails are readable only for
 * the server's own system account: any other account on this machine could find a four-digit PIN within seconds.
 */
export function createDataFolder(dataDir: string): string {
  mkdirSync(dataDir, { recursive: true })
  for (const folder of ['files', 'mail', 'outbox', 'reports']) {
    mkdirSync(join(dataDir, folder), { recursive: true })
    restrictAccess(join(dataDir, folder), 0o700)
  }
  const database = databaseFile(dataDir)
  closeSync(openSync(database, 'a', 0o600))
  for (const file of [database, `${database}-wal`, `${database}-shm`]) restrictAccess(file, 0o600)
  return database
}

let lock: DatabaseSync | undefined

/**
 * Locks the folder against other servers until this process ends, even if it crashes. Returns false if another server
 * has the lock.
 */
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

function restrictAccess(path: string, mode: number) {
  try {
    chmodSync(path, mode)
  } catch {
    // The file doesn't exist, or its disk has no permissions.
  }
}
