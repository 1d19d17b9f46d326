// The app with its changes at once, and the server started anew whenever one of its files changes.
import { install, node, run } from './prepare.mjs'

await install()
const port = Number(process.env.PORT || 8080)
const app = `http://127.0.0.1:${port}/`
const server = `http://127.0.0.1:${port + 1}/`
await Promise.race([
  run(node, ['--watch', '--watch-preserve-output', 'server/main.ts'], {
    more: { HOST: '127.0.0.1', PORT: String(port + 1), PUBLIC_URL: app },
    // People open the app; the server stands behind it.
    reword: text => text.replace(server, app),
  }),
  run('vite', ['--host', '127.0.0.1', '--port', String(port), '--strictPort', '--logLevel', 'warn'], {
    more: { API: server },
  }),
])
// One is no use without the other.
process.kill(process.pid, 'SIGTERM')
