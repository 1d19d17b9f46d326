// The app with its changes at once, and the server started anew whenever one of its files changes.
import { install, node, run } from './prepare.mjs'

await install()
const port = '8081'
await Promise.race([
  run(node, ['--watch-path=server', '--watch-path=api', 'server/main.ts'], { more: { PORT: port } }),
  run('vite', [], { more: { API: `http://127.0.0.1:${port}` } }),
])
process.exit()
