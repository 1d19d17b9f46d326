import { once } from 'node:events'
import { request } from 'node:http'
import { Worker } from 'node:worker_threads'
import type { LoginAnswer } from '../api/account/session.ts'
import { password } from '../e2e/server.ts'

const json = { 'Content-Type': 'application/json' }

/** Signs in without a browser. Returns a function that sends a request and returns its duration in milliseconds. */
export async function signInClient(address: string, username: string) {
  const login = await fetch(`${address}/user/json-login`, {
    method: 'POST',
    headers: json,
    body: JSON.stringify({ username, password }),
  })
  const { sessionID = '', xsrf_token = '' } = (await login.json()) as LoginAnswer
  return createClient(address, { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrf_token })
}

/** Like `signInClient()`, but for a session that already exists. */
export function createClient(address: string, session: Record<'X-Si' | 'X-XSRF-TOKEN', string>) {
  const headers = { ...session, 'Accept-Encoding': 'br' }

  const timeRequest = (method: string, path: string, body?: object) =>
    new Promise<number>((resolve, reject) => {
      const startTime = performance.now()
      const options = { method, headers: body ? { ...headers, ...json } : headers }
      const sentRequest = request(`${address}/${path}`, options, response => {
        if (response.statusCode !== 200) reject(new Error(`${method} ${path}: ${response.statusCode}`))
        response.resume().once('end', () => resolve(performance.now() - startTime))
      })
      sentRequest.once('error', reject)
      sentRequest.end(body && JSON.stringify(body))
    })
  return { timeRequest, headers: { ...headers, ...json } }
}

/** Keeps sending small requests from another thread, to measure how long they wait for the server's other work. */
export function startPings(address: string) {
  const worker = new Worker(new URL('pings.ts', import.meta.url), { workerData: address })
  return {
    /** Returns the longest response time since the last call, in milliseconds. */
    async slowest(): Promise<number> {
      worker.postMessage('tell')
      const [time] = (await once(worker, 'message')) as [number]
      return time
    },
    stop: () => worker.terminate(),
  }
}
