import { request } from 'node:http'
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

  const ask = (method: string, path: string, body?: object) =>
    new Promise<number>((done, failed) => {
      const started = performance.now()
      const asked = request(`${address}/${path}`, { method, headers: { ...headers, ...(body && json) } }, answer => {
        if (answer.statusCode !== 200) failed(new Error(`${method} ${path}: ${answer.statusCode}`))
        answer.resume().once('end', () => done(performance.now() - started))
      })
      asked.once('error', failed).end(body && JSON.stringify(body))
    })
  return { ask, headers: { ...headers, ...json } }
}
