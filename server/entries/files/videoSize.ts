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
  const boxes: Box[] = []
  let position = start
  for (let count = 0; position + 8 <= end && count < maxBoxes; count++) {
    const { buffer: header } = await file.read(Buffer.alloc(16), 0, 16, position)
    const shortSize = header.readUInt32BE(0)
    // 1 means that a 64-bit size follows the name, and 0 that the box extends to the end.
    const hasLongSize = shortSize === 1
    const size = hasLongSize ? Number(header.readBigUInt64BE(8)) : shortSize || end - position
    const isDamaged = size < 8
    if (isDamaged) break
    if (header.toString('latin1', 4, 8) === name) {
      const headerSize = hasLongSize ? 16 : 8
      boxes.push({ start: position + headerSize, end: position + size })
    }
    position += size
  }
  return boxes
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
