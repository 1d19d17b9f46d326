import type { Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { randomHex } from '../../core/accounts/secrets.ts'
import { writeThrough } from '../../core/data/writeThrough.ts'
import { drawPicture, pictureFolder } from '../../core/pictures.ts'
import { sessionOf } from '../../core/house/access.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { takeUploads } from '../../entries/files/takeUploads.ts'
import { savedSession, sessionFiles, takeOut } from '../../entries/files/uploadSessions.ts'
import { filesDir } from '../../entries/files/storedFile.ts'
import { uploadRoutes } from '../../entries/files/uploads.ts'
import { requireEditing } from './editing.ts'

export const placeOfPortrait = (userID: number) => ({ kind: 'person', ID: userID, dayID: 0 })

/** The present picture, for the form that changes it. Somebody who is being registered has none. */
const portraitPool = (request: FastifyRequest, person: Id | null | undefined): number =>
  person == null ? 0 : (findPool(request.server.db, placeOfPortrait(requireEditing(request, person)))?.ID ?? 0)

/** A new person gives her picture before she may do anything else. */
export const portrait = (app: FastifyInstance) =>
  uploadRoutes(app, 'user/image', {
    staysOpen: true,
    onlyPictures: true,
    firstPool: (request, { userID }) => portraitPool(request, userID),
  })

/** The number by which the form names the present picture when it is cropped or taken out. */
export const portraitIndex = ({ server: { db } }: FastifyRequest, userID: number): number =>
  db.get<{ ID: number }>(
    'SELECT max(ID) AS ID FROM attachments WHERE poolID = ?',
    findPool(db, placeOfPortrait(userID))?.ID ?? 0,
  )?.ID ?? 0

const largestSide = 1000

/**
 * Draws the picture that the form shows, so that nothing else of the uploaded file becomes public: phones write the place
 * into it. Gives what saves it, to be called in the transaction that saves the rest; it tells whether anything changed.
 */
export async function drawPortrait(request: FastifyRequest, ticket: string | null | undefined) {
  const { db, settings } = request.server
  const ownID = sessionOf(request).userID
  const unchanged = (_userID: number) => false
  if (!ticket) return unchanged

  const session = savedSession(db, ticket, ownID)
  const pictures = sessionFiles(db, session).filter(file => file.role === 'image' && file.file)
  const shown = pictures.at(-1)
  if (shown ? shown.poolID !== null : !session.poolID) return unchanged

  const image = shown ? `${pictureFolder}/users/${randomHex()}.jpg` : null
  if (image) {
    const folder = join(settings.dataDir, pictureFolder, 'users')
    await mkdir(folder, { recursive: true })
    await drawPicture(join(filesDir(settings.dataDir), shown!.file!), picture =>
      picture
        .autoOrient()
        .resize({ width: largestSide, height: largestSide, fit: 'inside', withoutEnlargement: true })
        .flatten({ background: '#fff' })
        .jpeg()
        .toFile(join(settings.dataDir, image)),
    )
    for (const path of [join(settings.dataDir, image), folder]) await writeThrough(path)
  }
  return (userID: number) => {
    const others = pictures.filter(file => file !== shown).map(({ ID }) => ID)
    takeOut(db, session, others)
    takeUploads(db, { ticket, userID: ownID }, placeOfPortrait(userID))
    // It is open to everybody who has its address.
    db.run('INSERT OR IGNORE INTO orphanFiles SELECT image FROM users WHERE ID = ? AND image IS NOT NULL', userID)
    return db.run('UPDATE users SET image = ?1 WHERE ID = ?2 AND image IS NOT ?1', image, userID).changes > 0
  }
}
