import { build, install, node, run } from './prepare.mjs'

await install()
await build()
const { code } = await run(node, ['server/main.ts'])
process.exit(code)
