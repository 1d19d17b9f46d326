import { expect, test } from 'vitest'
import { readSettings } from './settings.ts'

test('reads the settings, and reports every invalid one', () => {
  expect(readSettings({ PORT: '', DEMO: 'large' })).toMatchObject({ port: 8080, host: '127.0.0.1', demo: 'large' })
  expect(readSettings({ PUBLIC_URL: 'https://hotel.example' }).publicUrl).toBe('https://hotel.example/')
  expect(() => readSettings({ TERMS_URL: 'https://hotel.example/terms' })).toThrow('set together')
  const wrong = {
    PORT: '80 80',
    DEMO: 'huge',
    DEMO_PASSWORD: 'short',
    PUBLIC_URL: 'hotel',
    LOG_LEVEL: 'loud',
    SMTP_URL: 'mail.example',
    WIKI_URL: 'https://10.0.0.1/pages',
  }
  for (const name of Object.keys(wrong)) expect(() => readSettings(wrong)).toThrow(`${name} must be`)
})
