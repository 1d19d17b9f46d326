import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, brotliDecompressSync } from 'node:zlib'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

test('serves the built client with a cache lifetime for each kind of file', async () => {
  const { dataDir, get } = await openHotel()
  expect((await get('/')).body).toContain('npm run build')

  mkdirSync(join(dataDir, 'dist/static'), { recursive: true })
  for (const file of ['index.html', 'sw.js', 'static/app-1.js']) writeFileSync(join(dataDir, 'dist', file), file)
  writeFileSync(join(dataDir, 'dist/static/app-1.js.br'), brotliCompressSync('compressed by the build'))
  mkdirSync(join(dataDir, 'css/custom'), { recursive: true })
  writeFileSync(join(dataDir, 'css/custom/mobile.blue.css'), '')

  const cases = [
    ['/', 200, 'no-store'],
    ['/index.html', 200, 'no-store'],
    ['/sw.js', 200, 'public, max-age=0'],
    ['/static/app-1.js', 200, 'public, max-age=31536000, immutable'],
    ['/static/gone.js', 404, 'no-store'],
    ['/css/custom/mobile.blue.css?1', 200, 'public, max-age=0'],
  ] as const
  for (const [path, ...expected] of cases) {
    const { statusCode, headers } = await get(path)
    expect([path, statusCode, headers['cache-control']]).toEqual([path, ...expected])
  }
  expect((await get('/index.html')).headers['content-security-policy']).toContain("default-src 'self'")
  const ready = await get('/static/app-1.js', { 'accept-encoding': 'gzip, br' })
  expect(String(brotliDecompressSync(ready.rawPayload))).toBe('compressed by the build')
})

test('resizes pictures to the requested size', async () => {
  const { dataDir, get } = await openHotel()
  mkdirSync(join(dataDir, 'images'))
  const picture = sharp({ create: { width: 400, height: 200, channels: 3, background: '#0b6b62' } })
  await picture.jpeg().toFile(join(dataDir, 'images/a.jpg'))

  const cases = [
    ['width=100&height=100&cut=1&zoom=1', 100, 100],
    ['width=100&height=100', 100, 50],
    // These URLs are public, so each picture is only rendered in a few sizes.
    ['height=40&cut=1&zoom=1', 100, 50],
    ['width=800&height=800', 400, 200],
    ['width=90000&height=45000&cut=1&zoom=1', 2000, 1000],
    ['cut=1&zoom=1', 400, 200],
  ] as const
  for (const [size, width, height] of cases) {
    const answer = await get(`/components/default/ressourceServer/fitImage.php?${size}&file=images/a.jpg&v=1`)
    const { format, ...rest } = await sharp(answer.rawPayload).metadata()
    expect([size, format, rest.width, rest.height]).toEqual([size, 'jpeg', width, height])
  }
})

test.each([
  'private.png',
  'images/../private.png',
  'images/..%2fprivate.png',
  'images/%2e%2e/private.png',
  'images/..%5cprivate.png',
  'images/.hidden.png',
  '/etc/passwd',
  'images/%00',
  'images',
  'images/none.png',
])('serves no files other than pictures: %s', async path => {
  const { dataDir, get } = await openHotel()
  mkdirSync(join(dataDir, 'images'))
  const picture = sharp({ create: { width: 1, height: 1, channels: 3, background: '#000' } })
  for (const file of ['private.png', 'images/.hidden.png']) await picture.png().toFile(join(dataDir, file))
  for (const url of [`/${path}`, `/components/default/ressourceServer/fitImage.php?file=${path}`]) {
    expect((await get(url)).json()).toMatchObject({ success: false })
  }
})

test("the URL on a tag redirects to the tag's page, on each of its hosts", async () => {
  const { app, get } = await openHotel({ tagHost: 'tag.hotel.example', publicUrl: 'https://hotel.example/' })
  const target = async (url: string, host = 'hotel.example') => (await get(url, { host })).headers.location
  expect(await target('/tag/a%26b')).toBe('/#!/mobileTag/brisq/code/a%26b')
  expect(await target('/pool', 'tag.hotel.example')).toBe('https://hotel.example/#!/mobileTag/brisq/code/pool')
  expect(await target('/pool')).toBeUndefined()
  expect(await target('/fwd/17')).toBe('/#!/fwd/17')
  expect((await app.inject('/quorl/current.json')).json().quorl.smartTagHost).toBe('tag.hotel.example')
})
