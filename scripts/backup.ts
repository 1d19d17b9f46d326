import { constants, copyFileSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { databaseFile } from '../server/core/data/dataFolder.ts'

// Copies all data of a hotel while it is in use.

const dataDir = resolve(process.env.DATA_DIR || 'data')
const target = resolve(process.argv[2] ?? '')

function fail(reason: string): never {
  console.error(reason)
  process.exit(1)
}
if (!process.argv[2]) fail('Where to? Name a new folder: npm run backup FOLDER')
if (!existsSync(databaseFile(dataDir))) fail(`There is no hotel in ${dataDir}. DATA_DIR says where it is.`)
if (existsSync(target)) fail(`${target} is there already. Name a new folder.`)
if (!relative(dataDir, target).startsWith('..')) fail('The copy can’t lie inside of the data.')

const databaseFiles = ['', '-wal', '-shm'].map(end => databaseFile(dataDir) + end)

function copyFolder(from: string, to: string) {
  // The backup contains passwords, so only the user who creates it may read it.
  mkdirSync(to, { recursive: true, mode: 0o700 })
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    const path = join(from, entry.name)
    if (entry.isDirectory()) copyFolder(path, join(to, entry.name))
    else if (!databaseFiles.includes(path)) copyFile(path, join(to, entry.name))
  }
}

function copyFile(from: string, to: string) {
  try {
    copyFileSync(from, to, constants.COPYFILE_FICLONE)
  } catch (error) {
    // The file was deleted meanwhile.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
}

// The folder gets its final name when it is complete.
const partialFolder = `${target}.part`
let hotelNames = ''
try {
  rmSync(partialFolder, { recursive: true, force: true })
  mkdirSync(partialFolder, { recursive: true, mode: 0o700 })
  const database = new DatabaseSync(databaseFile(dataDir), { readOnly: true, timeout: 5000 })
  database.prepare('VACUUM INTO ?').run(databaseFile(partialFolder))
  const hotels = database.prepare('SELECT name FROM quorls ORDER BY ID').all()
  database.close()
  hotelNames = String(hotels[0]?.name ?? '')
  if (hotels.length > 1) hotelNames += ` and ${hotels.length - 1} more`
  // Copy the files after the database, so that every file exists that the copied database refers to.
  copyFolder(dataDir, partialFolder)
  renameSync(partialFolder, target)
} catch (error) {
  rmSync(partialFolder, { recursive: true, force: true })
  fail(`Nothing was saved: ${(error as Error).message}`)
}
console.log(`All data of ${hotelNames}, from ${dataDir}, is saved in ${target}`)
