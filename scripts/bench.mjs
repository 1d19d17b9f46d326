// Runs the benchmarks, or only those that are named. The results are for people to read: no test depends on them.
import { browser, build, install, node, run } from './prepare.mjs'

await install()
await build()
const { code } = await run(node, ['bench/main.ts', ...process.argv.slice(2)], {
  extraEnv: { CHROMIUM: await browser() },
})
process.exit(code)
