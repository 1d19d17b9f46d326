import sharp from 'sharp'
import { expect, test } from 'vitest'
import { processImage } from './pictures.ts'

test('a picture that libvips finishes only after another one is finished by itself', async () => {
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#c33' } })
    .png()
    .toBuffer()
  const finishAfterAnother = () => new Promise(done => sharp.queue.once('change', () => done('finished')))
  expect(await processImage(picture, finishAfterAnother)).toBe('finished')
})
