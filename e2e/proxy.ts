import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { createServer, request, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

const maxDelayMs = 300
const ignore = () => undefined
/** Whether this is a static file of the build. Those are never delayed. */
const isStaticFile = (path: string) => existsSync(fileURLToPath(new URL(`../dist${path}`, import.meta.url)))

/**
 * Starts a proxy that keeps its address while the server behind it restarts. It delays half of the responses, or all of
 * them, so that they arrive in a different order. The same seed gives the n-th response of a path the same delay.
 */
export async function startProxy(seed: number, delaysAll: boolean) {
  let server: string | undefined
  const counts = new Map<string, number>()

  function delay({ method, url }: IncomingMessage): number {
    const path = url!.split('?')[0]!
    if (isStaticFile(path)) return 0
    const name = `${method} ${path}`
    const count = (counts.get(name) ?? 0) + 1
    counts.set(name, count)
    const hash = createHash('sha1').update(`${seed} ${name} ${count}`).digest().readUInt32BE()
    return delaysAll ? hash % maxDelayMs : Math.max(0, (hash % (2 * maxDelayMs)) - maxDelayMs)
  }

  // The same keep-alive timeout as the server's. If the proxy closed an idle connection just when the browser reuses
  // it, that request would fail.
  const proxy = createServer({ keepAliveTimeout: 72_000 }, (clientRequest, clientResponse) => {
    // Simulates a server that is down.
    if (!server) return void clientRequest.destroy()
    const { method, headers, url } = clientRequest
    const milliseconds = delay(clientRequest)
    const serverRequest = request(new URL(url!, server), { method, headers, agent: false }, async serverResponse => {
      if (milliseconds) await wait(milliseconds)
      if (clientResponse.destroyed) return void serverResponse.destroy()
      clientResponse.writeHead(serverResponse.statusCode!, serverResponse.statusMessage, serverResponse.rawHeaders)
      pipeline(serverResponse, clientResponse, ignore)
    })
    serverRequest.on('error', () => clientResponse.destroy())
    // If the client leaves, a complete request is still carried out. Only incomplete uploads are aborted.
    clientRequest.on('close', () => clientRequest.complete || serverRequest.destroy())
    clientRequest.pipe(serverRequest)
  })
  await new Promise<void>(done => proxy.listen(0, '127.0.0.1', done))

  return {
    address: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    /** Forwards all further requests to this server. Without an address, requests fail as if the server were down. */
    forwardTo: (address?: string) => void (server = address),
    stop() {
      proxy.close()
      proxy.closeAllConnections()
    },
  }
}
