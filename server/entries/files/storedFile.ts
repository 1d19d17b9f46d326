import type { AttachmentMeta } from '../../../api/entries/attachments.ts'
import { fileTypeFromFile } from 'file-type'
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { open, rename, rm, statfs } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { randomHex } from '../../core/accounts/secrets.ts'
import { syncToDisk } from '../../core/data/syncToDisk.ts'
import { decode } from '../../core/documents/charsets.ts'
import { processImage, pictureSize } from '../../core/pictures.ts'
import { HttpError } from '../../core/httpError.ts'
import { videoSize } from './videoSize.ts'

/** A file on the disk that no record refers to yet. */
export interface StoredFile {
  file: string
  mimeType: string
  role: 'image' | 'video' | 'attachement'
  meta: AttachmentMeta
  /** Hash of the content. */
  content: string
  /** In bytes. */
  size: number
}

export const filesDir = (dataDir: string) => join(dataDir, 'files')

/** Image types that every browser can show, and that the server can resize. */
const pictureTypes = ['image/jpeg', 'image/png', 'image/gif', 'image/webp', 'image/avif']

/** Disk space in bytes that uploads must leave free for the database and for emails. */
const reservedBytes = 1_000_000_000

export async function requireDiskSpace(folder: string) {
  const { bavail: freeBlocks, bsize: blockSize } = await statfs(folder)
  if (freeBlocks * blockSize < reservedBytes) {
    throw Object.assign(new Error('Too little room is left for files'), { code: 'ENOSPC' })
  }
}

/**
 * Writes a file to the disk, and detects its type from its content, not from its name. Deletes it again if it is
 * rejected or the upload fails.
 */
export async function storeFile(
  dataDir: string,
  stream: Readable & { truncated?: boolean },
  claimed: { title: string; mimeType: string },
): Promise<StoredFile> {
  const folder = filesDir(dataDir)
  const name = randomHex()
  const partFile = join(folder, `${name}.part`)
  await requireDiskSpace(folder)
  try {
    const hash = createHash('sha256')
    let size = 0
    await pipeline(
      stream,
      async function* (chunks) {
        for await (const chunk of chunks) {
          hash.update(chunk)
          size += chunk.length
          yield chunk
        }
      },
      createWriteStream(partFile, { flush: true }),
    )
    if (stream.truncated) throw new HttpError(413, 'This file is too large')
    const { mimeType, extension, role, meta: pictureMeta } = await detectType(partFile, claimed)
    const file = `${name}.${extension}`
    const meta = role === 'video' ? await renderPreview(folder, name, partFile) : pictureMeta
    await rename(partFile, join(folder, file))
    await syncToDisk(folder)
    return { file, mimeType, role, meta, content: hash.digest('base64url'), size }
  } catch (error) {
    await deleteStored(dataDir, name)
    throw error
  }
}

/** Deletes a file from the disk, together with its preview. */
export async function deleteStored(dataDir: string, file: string) {
  const [name, extension] = file.split('.')
  // An unfinished upload ends in ".part", and the preview of a video in ".jpg".
  for (const ending of [extension, 'part', 'jpg']) {
    await rm(join(filesDir(dataDir), `${name}.${ending}`), { force: true })
  }
}

const claimsPicture = ({ title, mimeType }: { title: string; mimeType: string }) =>
  mimeType.startsWith('image/') || /\.(jpe?g|png|gif|webp|avif|heic|heif|bmp|tiff?|svg)$/i.test(title)

/** The type of a file. `meta` is the size of a picture. */
interface DetectedType extends Pick<StoredFile, 'mimeType' | 'role' | 'meta'> {
  extension: string
}

/** Detects the type of a file by its content. Throws for damaged pictures, and for files that only claim to be one. */
async function detectType(path: string, claimed: { title: string; mimeType: string }): Promise<DetectedType> {
  const { mime: mimeType, ext: extension } = (await fileTypeFromFile(path)) ?? (await textType(path))
  if (pictureTypes.includes(mimeType)) {
    const meta = await pictureSize(path).catch(error => {
      throw error instanceof HttpError ? error : new HttpError(422, 'This picture is damaged')
    })
    return { mimeType, extension, role: 'image', meta }
  }
  if (claimsPicture(claimed) && !mimeType.startsWith('image/')) throw new HttpError(422, 'This file is not a picture')
  // The app finds the preview of a video, and the video of a preview, by the endings ".jpg" and ".mp4".
  if (mimeType.startsWith('video/')) return { mimeType, extension: 'mp4', role: 'video', meta: {} }
  return { mimeType, extension, role: 'attachement', meta: {} }
}

/**
 * Detects the type of a text file, which has no signature. Files that a browser would run as a page must be recognised,
 * so that this can be prevented.
 */
async function textType(path: string) {
  const file = await open(path)
  const { buffer, bytesRead } = await file.read(Buffer.alloc(4096), 0, 4096, 0)
  await file.close()
  const start = decode(buffer.subarray(0, bytesRead))
  if (start.includes('\0')) return { mime: 'application/octet-stream', ext: 'bin' }
  if (/<svg[\s>]/i.test(start)) return { mime: 'image/svg+xml', ext: 'svg' }
  if (/<(!doctype|html|head|body|script|iframe|xml|\?xml)\b/i.test(start)) return { mime: 'text/html', ext: 'html' }
  return { mime: 'text/plain', ext: 'txt' }
}

const tileSide = 640

/** Creates the preview of a video: a plain tile with the same aspect ratio, since the server has no video decoder. */
async function renderPreview(folder: string, name: string, video: string): Promise<AttachmentMeta> {
  const shape = (await videoSize(video)) ?? { width: 16, height: 9 }
  const scale = tileSide / Math.max(shape.width, shape.height)
  const [width, height] = [Math.ceil(shape.width * scale), Math.ceil(shape.height * scale)]
  const size = Math.min(width, height) / 6
  const tile = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <rect width="100%" height="100%" fill="#24303c"/>
    <path transform="translate(${width / 2} ${height / 2}) scale(${size})" d="M-.7 -1L1 0L-.7 1z" fill="#fff" opacity=".8"/>
  </svg>`
  const preview = join(folder, `${name}.jpg`)
  await processImage(Buffer.from(tile), picture => picture.jpeg().toFile(preview))
  await syncToDisk(preview)
  return { width, height }
}
