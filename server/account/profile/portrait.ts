import type { Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { randomHex } from '../../core/accounts/secrets.ts'
import { syncToDisk } from '../../core/data/syncToDisk.ts'
import { processImage, pictureFolder } from '../../core/pictures.ts'
import { sessionOf } from '../../core/org/access.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { applyUploads } from '../../entries/files/applyUploads.ts'
import { requireSavedSession, sessionFiles, removeFromForm } from '../../entries/files/uploadSessions.ts'
import { filesDir } from '../../entries/files/storedFile.ts'
import { uploadRoutes } from '../../entries/files/uploads.ts'
import { requireEditing } from './profileRights.ts'

export const portraitRef = (userID: number) => ({ kind: 'person', ID: userID, dayID: 0 })

/**
 * Returns the pool with the current picture, for the form that changes it. Users who are being registered have none.
 */
function portraitPool(request: FastifyRequest, person: Id | null | undefined): number {
  if (person == null) return 0
  const userID = requireEditing(request, person)
  return findPool(request.server.db, portraitRef(userID))?.ID ?? 0
}

/**
 * Routes to upload a profile picture. They are always open, since new users upload their picture before they can do
 * anything else.
 */
export const portrait = (app: FastifyInstance) =>
  uploadRoutes(app, 'user/image', {
    staysOpen: true,
    onlyPictures: true,
    initialPool: (request, { userID }) => portraitPool(request, userID),
  })

/** Returns the ID of the user's current profile picture. The form sends it to crop or remove the picture. */
export const portraitIndex = ({ server: { db } }: FastifyRequest, userID: number): number =>
  db.get<{ ID: number }>(
    'SELECT max(ID) AS ID FROM attachments WHERE poolID = ?',
    findPool(db, portraitRef(userID))?.ID ?? 0,
  )?.ID ?? 0

const maxSide = 1000

/**
 * Renders the uploaded picture again, so that nothing else in the file becomes public, such as the location that phones
 * store in it. Returns a function that saves the portrait: call it in the transaction that saves the rest. It returns
 * true if anything has changed.
 */
export async function renderPortrait(request: FastifyRequest, ticket: string | null | undefined) {
  const { db, settings } = request.server
  const ownID = sessionOf(request).userID
  const saveNothing = (_userID: number) => false
  if (!ticket) return saveNothing

  const session = requireSavedSession(db, ticket, ownID)
  const pictures = sessionFiles(db, session).filter(file => file.role === 'image' && file.file)
  // Of several pictures, the last one counts.
  const selected = pictures.at(-1)
  // Only saved pictures belong to a pool.
  const isUnchanged = selected ? selected.poolID !== null : !session.poolID
  if (isUnchanged) return saveNothing

  const image = selected ? await renderImage(settings.dataDir, selected.file!) : null
  return (userID: number) => {
    const otherIDs = pictures.filter(file => file !== selected).map(({ ID }) => ID)
    removeFromForm(db, session, otherIDs)
    applyUploads(db, { ticket, userID: ownID }, portraitRef(userID))
    // Portraits are public, so the previous file must be deleted.
    db.run('INSERT OR IGNORE INTO orphanFiles SELECT image FROM users WHERE ID = ? AND image IS NOT NULL', userID)
    return db.run('UPDATE users SET image = ?1 WHERE ID = ?2 AND image IS NOT ?1', image, userID).changes > 0
  }
}

/** Renders an uploaded file as a portrait, and returns the path of the new picture in the data folder. */
async function renderImage(dataDir: string, uploadedFile: string): Promise<string> {
  const image = `${pictureFolder}/users/${randomHex()}.jpg`
  const folder = join(dataDir, pictureFolder, 'users')
  await mkdir(folder, { recursive: true })
  await processImage(join(filesDir(dataDir), uploadedFile), picture =>
    picture
      .autoOrient()
      .resize({ width: maxSide, height: maxSide, fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#fff' })
      .jpeg()
      .toFile(join(dataDir, image)),
  )
  await syncToDisk(join(dataDir, image))
  await syncToDisk(folder)
  return image
}
