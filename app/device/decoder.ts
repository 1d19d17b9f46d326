import { prepareZXingModule } from 'zxing-wasm/reader'
import file from 'zxing-wasm/reader/zxing_reader.wasm?url'

// From the app's own files, not from the library's server.
prepareZXingModule({ overrides: { locateFile: () => file } })

export { readBarcodes } from 'zxing-wasm/reader'
