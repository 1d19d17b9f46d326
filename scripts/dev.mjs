// Runs the app with hot reload, and restarts the server whenever one of its files changes.
import { install, node, run } from './prepare.mjs'

await install()
const port = Number(process.env.PORT || 8080)
const app = `http://127.0.0.1:${port}/`
const server = `http://127.0.0.1:${port + 1}/`
await Promise.race([
  run(node, ['--watch', '--watch-preserve-output', 'server/main.ts'], {
    extraEnv: { HOST: '127.0.0.1', PORT: String(port + 1), PUBLIC_URL: app },
    // Print the app's URL instead of the server's: users open the app, which forwards requests to the server.
    reword: text => text.replace(server, app),
  }),
  run('vite', ['--host', '127.0.0.1', '--port', String(port), '--strictPort', '--logLevel', 'warn'], {
    extraEnv: { API: server },
  }),
])
// If the server or Vite ends, end the other one, too.
process.kill(process.pid, 'SIGTERM')
