// Measures what must be fast. The numbers are for people to read: no test depends on them.
import { browser, build, install, node, run } from './prepare.mjs'

await install()
await build()
const { code } = await run(node, ['bench/main.ts'], { more: { CHROMIUM: await browser() } })
process.exit(code)
