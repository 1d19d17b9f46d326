import { prepareZXingModule } from 'zxing-wasm/reader'
import file from 'zxing-wasm/reader/zxing_reader.wasm?url'

// Load the WebAssembly file from our own build. The library would fetch it from a CDN.
prepareZXingModule({ overrides: { locateFile: () => file } })

export { readBarcodes } from 'zxing-wasm/reader'
