import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'

async function loadWriter() {
  const { prepareZXingModule, writeBarcode } = await import('zxing-wasm/writer')
  const file = await readFile(fileURLToPath(import.meta.resolve('zxing-wasm/writer/zxing_writer.wasm')))
  // Load the WebAssembly module from the disk, not from the library's server.
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(file).buffer } })
  return writeBarcode
}
let writer: ReturnType<typeof loadWriter> | undefined

/** Renders a text as a QR code in PNG format, large enough for printing. */
export async function qrPicture(text: string): Promise<Buffer> {
  const write = await (writer ??= loadWriter())
  const { image, error } = await write(text, { format: 'QRCode', scale: 10 })
  if (!image) throw new Error(error)
  return Buffer.from(await image.arrayBuffer())
}
