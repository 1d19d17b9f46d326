import type { AttachmentMeta, CropRequest } from '../../../api/entries/attachments.ts'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { drawPicture } from '../../core/pictures.ts'
import { Refusal } from '../../core/refusal.ts'
import type { AttachmentRow } from './attachments.ts'
import { filesDir, storeFile, type StoredFile } from './storedFile.ts'

/** Cutting a piece out of 200 megapixels takes a gigabyte of memory, so the largest pictures are made smaller first. */
const mostPixels = 50_000_000
const longestSide = 3000

type Part = CropRequest['newPicturePercentages']

/** Stores a part of a picture as a file of its own. */
export async function cutPicture(dataDir: string, file: AttachmentRow, part: Part): Promise<StoredFile> {
  if (file.role !== 'image' || !file.file) throw new Refusal(400, 'This file is not a picture')
  const { width, height } = workedSize(JSON.parse(file.meta))
  const piece = pieceOf(part, width, height)
  const cut = await drawPicture(join(filesDir(dataDir), file.file), picture =>
    picture.autoOrient().resize({ width, height, fit: 'fill' }).extract(piece).toBuffer(),
  )
  return storeFile(dataDir, Readable.from([cut]), file)
}

function workedSize({ width: wide = 1, height: high = 1 }: AttachmentMeta) {
  const shrink = wide * high > mostPixels ? longestSide / Math.max(wide, high) : 1
  return { width: Math.ceil(wide * shrink), height: Math.ceil(high * shrink) }
}

/** In whole pixels, within the picture, and never nothing. */
function pieceOf(part: Part, width: number, height: number) {
  const left = Math.min(Math.floor(part.left * width), width - 1)
  const top = Math.min(Math.floor(part.top * height), height - 1)
  return {
    left,
    top,
    width: Math.max(1, Math.min(Math.round(part.width * width), width - left)),
    height: Math.max(1, Math.min(Math.round(part.height * height), height - top)),
  }
}
