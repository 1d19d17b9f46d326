import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { createServer, request, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

const longest = 300
const ignore = () => undefined
/** A file of the build, which no answer depends on. */
const isBuilt = (path: string) => existsSync(fileURLToPath(new URL(`../dist${path}`, import.meta.url)))

/**
 * Keeps an address while the server behind it stops and starts again. Half of the answers, or all, it holds back for a
 * while, so that they arrive in another order. The n-th answer of a path waits equally long for the same seed.
 */
export async function startProxy(seed: number, isAllLate: boolean) {
  let server: string | undefined
  const counts = new Map<string, number>()

  function delay({ method, url }: IncomingMessage): number {
    const path = url!.split('?')[0]!
    if (isBuilt(path)) return 0
    const name = `${method} ${path}`
    const count = (counts.get(name) ?? 0) + 1
    counts.set(name, count)
    const drawn = createHash('sha1').update(`${seed} ${name} ${count}`).digest().readUInt32BE()
    return isAllLate ? drawn % longest : Math.max(0, (drawn % (2 * longest)) - longest)
  }

  // Like the server's own. A connection that ended while somebody begins to ask on it would be her failure.
  const proxy = createServer({ keepAliveTimeout: 72_000 }, (asked, answer) => {
    // Without a server there is no answer.
    if (!server) return void asked.destroy()
    const { method, headers, url } = asked
    const milliseconds = delay(asked)
    const passedOn = request(new URL(url!, server), { method, headers, agent: false }, async answered => {
      if (milliseconds) await wait(milliseconds)
      if (answer.destroyed) return void answered.destroy()
      answer.writeHead(answered.statusCode!, answered.statusMessage, answered.rawHeaders)
      pipeline(answered, answer, ignore)
    })
    passedOn.on('error', () => answer.destroy())
    // Who leaves the page still has what was sent done; only half an upload is given up.
    asked.on('close', () => asked.complete || passedOn.destroy())
    asked.pipe(passedOn)
  })
  await new Promise<void>(done => proxy.listen(0, '127.0.0.1', done))

  return {
    address: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    /** Which server answers from now on, if any. */
    leadTo: (address?: string) => void (server = address),
    stop() {
      proxy.close()
      proxy.closeAllConnections()
    },
  }
}
