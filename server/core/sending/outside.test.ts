import { createServer, type AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { fetchOutside } from './outside.ts'

test('reaches nothing inside the own network, by whatever name', async () => {
  let callers = 0
  const inside = createServer(() => callers++).listen(0)
  onTestFinished(() => void inside.close())
  const { port } = inside.address() as AddressInfo
  for (const host of [
    '127.0.0.1',
    'localhost',
    '2130706433',
    '0x7f.1',
    '0.0.0.0',
    '[::1]',
    '[::ffff:127.0.0.1]',
    '[::]',
  ]) {
    await expect(fetchOutside(`http://${host}:${port}/`, 100), host).rejects.toThrow('Not outside')
  }
  for (const address of [
    'file:///etc/passwd',
    'ftp://example.org/',
    'http://10.0.0.1/',
    'http://169.254.169.254/latest',
  ]) {
    await expect(fetchOutside(address, 100), address).rejects.toThrow('Not outside')
  }
  expect(callers).toBe(0)
})
