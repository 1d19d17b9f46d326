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

const bytesPerMegabyte = 1_000_000
const demos = ['small', 'large', 'none'] as const
const logLevels = ['fatal', 'error', 'warn', 'info', 'debug', 'trace', 'silent']

const isWebAddress = (text: string) => /^https?:\/\//.test(text) && URL.canParse(text)
const isHostName = (text: string) => /^[a-z\d][a-z\d.-]*(:\d+)?$/i.test(text)
const isMailServer = (text: string) => /^smtps?:\/\/./.test(text) && URL.canParse(text)
const isPort = (text: string) => /^\d{1,5}$/.test(text) && Number(text) < 65536
const isMegabytes = (text: string) => /^[1-9]\d{0,4}$/.test(text)

/** Reads the settings from environment variables. Empty variables count as not set. */
export function readSettings(environment: Record<string, string | undefined>): Settings {
  const errors: string[] = []
  /** Returns a variable, or undefined if it isn't set. If it is invalid, adds an error that names what is expected. */
  function read(name: string, isValid: (value: string) => boolean, expected: string): string | undefined {
    const value = environment[name]
    if (!value) return undefined
    if (isValid(value)) return value
    errors.push(`${name} must be ${expected}.`)
    return undefined
  }
  const readOption = <Option extends string>(name: string, options: readonly Option[]) =>
    read(name, value => options.includes(value as Option), options.join(', ')) as Option | undefined

  const publicAddress = read('PUBLIC_URL', isWebAddress, 'an address such as https://hotel.example/')
  const publicUrl = publicAddress && new URL('/', publicAddress).href
  const port = read('PORT', isPort, 'a number from 0 to 65535')
  // With a hotel file, there is no demo by default.
  const demo = readOption('DEMO', demos) ?? (environment.HOTEL_FILE ? 'none' : 'small')
  const demoPassword = read('DEMO_PASSWORD', value => value.length >= 8, 'at least 8 characters long')
  const termsUrl = read('TERMS_URL', isWebAddress, 'an address such as https://hotel.example/page')
  const privacyUrl = read('PRIVACY_URL', isWebAddress, 'an address such as https://hotel.example/page')
  const tagHost = read('TAG_HOST', isHostName, 'the name of a host such as tag.hotel.example')
  const smtpUrl = read('SMTP_URL', isMailServer, 'an address such as smtps://name:password@mail.example')
  const mailFrom = read('MAIL_FROM', isEmailAddress, 'an e-mail address')
  // Each request contains the key, so only HTTPS is allowed.
  const wikiUrl = read('WIKI_URL', isPublicHttps, 'an address in the internet such as https://wiki.example/pages')
  const logLevel = readOption('LOG_LEVEL', logLevels)
  const uploadMegabytes = read('UPLOAD_LIMIT', isMegabytes, 'a number of megabytes')
  if (!environment.TERMS_URL !== !environment.PRIVACY_URL) {
    errors.push('TERMS_URL and PRIVACY_URL are set together, or not at all.')
  }
  if (errors.length) throw new InvalidSettings(errors.join('\n'))

  return {
    port: Number(port ?? 8080),
    host: environment.HOST || '127.0.0.1',
    dataDir: resolve(environment.DATA_DIR || 'data'),
    demo,
    demoPassword,
    hotelName: environment.HOTEL_NAME,
    hotelFile: environment.HOTEL_FILE && resolve(environment.HOTEL_FILE),
    publicUrl,
    termsUrl,
    privacyUrl,
    tagHost: tagHost?.toLowerCase(),
    smtpUrl,
    mailFrom: mailFrom ?? `no-reply@${publicUrl ? new URL(publicUrl).hostname : 'localhost'}`,
    wikiUrl,
    wikiKey: environment.WIKI_KEY || undefined,
    logLevel: logLevel ?? 'warn',
    uploadLimit: Number(uploadMegabytes ?? 100) * bytesPerMegabyte,
    clientDir: fileURLToPath(new URL('../dist', import.meta.url)),
  }
}
