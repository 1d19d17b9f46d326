import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'

async function loadWriter() {
  const { prepareZXingModule, writeBarcode } = await import('zxing-wasm/writer')
  const file = await readFile(fileURLToPath(import.meta.resolve('zxing-wasm/writer/zxing_writer.wasm')))
  // From the disk, not from the library's server.
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(file).buffer } })
  return writeBarcode
}
let writer: ReturnType<typeof loadWriter> | undefined

/** A text as a QR code, large enough to be printed: a PNG picture. */
export async function qrPicture(text: string): Promise<Buffer> {
  const write = await (writer ??= loadWriter())
  const { image, error } = await write(text, { format: 'QRCode', scale: 10 })
  if (!image) throw new Error(error)
  return Buffer.from(await image.arrayBuffer())
}
