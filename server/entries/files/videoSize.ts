import { open, type FileHandle } from 'node:fs/promises'

interface Box {
  start: number
  end: number
}

/** Maximum number of boxes on one level, in case the file is damaged. Real videos have far fewer. */
const maxBoxes = 1000

/**
 * Finds the boxes with this name. MP4 and related formats consist of nested boxes, each with its size, name and
 * content.
 */
async function findBoxes(file: FileHandle, name: string, { start, end }: Box): Promise<Box[]> {
  const found: Box[] = []
  for (let at = start, count = 0; at + 8 <= end && count < maxBoxes; count++) {
    const { buffer } = await file.read(Buffer.alloc(16), 0, 16, at)
    const short = buffer.readUInt32BE(0)
    const size = short === 1 ? Number(buffer.readBigUInt64BE(8)) : short || end - at
    if (size < 8) break
    if (buffer.toString('latin1', 4, 8) === name) found.push({ start: at + (short === 1 ? 16 : 8), end: at + size })
    at += size
  }
  return found
}

/** Returns the width and height at which a video is shown. Phones store upright videos sideways, with a rotation. */
export async function videoSize(path: string): Promise<{ width: number; height: number } | undefined> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    for (const movie of await findBoxes(file, 'moov', { start: 0, end: size })) {
      for (const track of await findBoxes(file, 'trak', movie)) {
        for (const header of await findBoxes(file, 'tkhd', track)) {
          const { buffer } = await file.read(Buffer.alloc(44), 0, 44, header.end - 44)
          const isTurned = buffer.readInt32BE(4) !== 0
          const [width, height] = [buffer.readUInt16BE(36), buffer.readUInt16BE(40)]
          if (width && height) return isTurned ? { width: height, height: width } : { width, height }
        }
      }
    }
  } finally {
    await file.close()
  }
}
