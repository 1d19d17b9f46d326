import { fileURLToPath } from 'node:url'
import { resolve } from 'node:path'
import { isEmailAddress } from '../api/account/emailAddress.ts'
import { isPublicHttps } from './core/sending/outboundHttp.ts'

export interface Settings {
  /** 0 takes any free port. */
  port: number
  host: string
  /** Holds the database, the pictures and the mails. */
  dataDir: string
  /** The demo data for an empty data folder. */
  demo: 'small' | 'large' | 'none'
  demoPassword?: string
  /** The name of the first hotel, if there is no demo data. */
  hotelName?: string
  /** The spreadsheet with the groups, rooms and places of the hotel, or a folder with one for each hotel. */
  hotelFile?: string
  /** Base URL of the links in mails. Defaults to the address that the server listens on. */
  publicUrl?: string
  /**
   * Pages with the terms of use and the privacy policy, which users have to accept. If they aren't set, users don't
   * have to accept anything.
   */
  termsUrl?: string
  privacyUrl?: string
  /** Host of the URLs on smart tags. By default, they begin with the server's own URL and "/tag". */
  tagHost?: string
  /** The mail server. Without one, mails are stored as files in the data folder. */
  smtpUrl?: string
  /** The sender of all mails. */
  mailFrom: string
  /** The address of the pages of an external wiki, and its API key. */
  wikiUrl?: string
  wikiKey?: string
  logLevel: string
  /** The largest file that users can upload, in bytes. */
  uploadLimit: number
  /** The folder with the built client. */
  clientDir: string
}

export class InvalidSettings extends Error {}

const megabyte = 1_000_000
const demos = ['small', 'large', 'none'] as const
const logLevels = ['fatal', 'error', 'warn', 'info', 'debug', 'trace', 'silent']

/** Reads the settings from environment variables. Empty variables count as not set. */
export function readSettings(environment: Record<string, string | undefined>): Settings {
  const errors: string[] = []
  function read<T>(name: string, fallback: T, parse: (value: string) => T | undefined, expected: string): T {
    const value = environment[name]
    if (!value) return fallback
    const parsed = parse(value)
    if (parsed === undefined) errors.push(`${name} must be ${expected}.`)
    return parsed ?? fallback
  }
  const readPage = (name: string) =>
    read<string | undefined>(
      name,
      undefined,
      value => (/^https?:\/\//.test(value) && URL.canParse(value) ? value : undefined),
      'an address such as https://hotel.example/page',
    )

  const publicUrl = read<string | undefined>(
    'PUBLIC_URL',
    undefined,
    value => (/^https?:\/\//.test(value) && URL.canParse(value) ? new URL('/', value).href : undefined),
    'an address such as https://hotel.example/',
  )
  const settings: Settings = {
    port: read(
      'PORT',
      8080,
      value => (/^\d{1,5}$/.test(value) && Number(value) < 65536 ? Number(value) : undefined),
      'a number from 0 to 65535',
    ),
    host: environment.HOST || '127.0.0.1',
    dataDir: resolve(environment.DATA_DIR || 'data'),
    // With a hotel file, there is no demo by default.
    demo: read(
      'DEMO',
      environment.HOTEL_FILE ? 'none' : 'small',
      value => demos.find(one => one === value),
      demos.join(', '),
    ),
    demoPassword: read<string | undefined>(
      'DEMO_PASSWORD',
      undefined,
      value => (value.length >= 8 ? value : undefined),
      'at least 8 characters long',
    ),
    hotelName: environment.HOTEL_NAME,
    hotelFile: environment.HOTEL_FILE && resolve(environment.HOTEL_FILE),
    publicUrl,
    termsUrl: readPage('TERMS_URL'),
    privacyUrl: readPage('PRIVACY_URL'),
    tagHost: read<string | undefined>(
      'TAG_HOST',
      undefined,
      value => (/^[a-z\d][a-z\d.-]*(:\d+)?$/i.test(value) ? value.toLowerCase() : undefined),
      'the name of a host such as tag.hotel.example',
    ),
    smtpUrl: read<string | undefined>(
      'SMTP_URL',
      undefined,
      value => (/^smtps?:\/\/./.test(value) && URL.canParse(value) ? value : undefined),
      'an address such as smtps://name:password@mail.example',
    ),
    mailFrom: read(
      'MAIL_FROM',
      `no-reply@${publicUrl ? new URL(publicUrl).hostname : 'localhost'}`,
      value => (isEmailAddress(value) ? value : undefined),
      'an e-mail address',
    ),
    // Each request contains the key, so only HTTPS is allowed.
    wikiUrl: read<string | undefined>(
      'WIKI_URL',
      undefined,
      value => (isPublicHttps(value) ? value : undefined),
      'an address in the internet such as https://wiki.example/pages',
    ),
    wikiKey: environment.WIKI_KEY || undefined,
    logLevel: read('LOG_LEVEL', 'warn', value => logLevels.find(one => one === value), logLevels.join(', ')),
    uploadLimit: read(
      'UPLOAD_LIMIT',
      100 * megabyte,
      value => (/^[1-9]\d{0,4}$/.test(value) ? Number(value) * megabyte : undefined),
      'a number of megabytes',
    ),
    clientDir: fileURLToPath(new URL('../dist', import.meta.url)),
  }
  if (!environment.TERMS_URL !== !environment.PRIVACY_URL)
    errors.push('TERMS_URL and PRIVACY_URL are set together, or not at all.')
  if (errors.length) throw new InvalidSettings(errors.join('\n'))
  return settings
}
