import { fileURLToPath } from 'node:url'
import { resolve } from 'node:path'
import { isEmailAddress } from '../api/account/emailAddress.ts'
import { isOutsideHttps } from './core/sending/outside.ts'

export interface Settings {
  /** 0 takes any free port. */
  port: number
  host: string
  /** Holds the database, the pictures and the mails. */
  dataDir: string
  /** What an empty data folder is filled with. */
  demo: 'small' | 'large' | 'none'
  demoPassword?: string
  /** Without a demo, the first quorl is called so. */
  hotelName?: string
  /** The spreadsheet that tells its groups, rooms and places, or a folder with one for each hotel. */
  hotelFile?: string
  /** Links in mails begin with it; without it, with the address that the server listens on. */
  publicUrl?: string
  /** Where it says what people agree to before they begin. Without these pages nobody is asked. */
  termsUrl?: string
  privacyUrl?: string
  /** What addresses on tags begin with; without it, with the server's own and "/tag". */
  tagHost?: string
  /** The mail server. Without one, mails are files in the data folder. */
  smtpUrl?: string
  /** Who the mails come from. */
  mailFrom: string
  /** Where the outside wiki tells its pages, and the key that it asks for. */
  wikiUrl?: string
  wikiKey?: string
  logLevel: string
  /** The largest file that people may upload, in bytes. */
  uploadLimit: number
  /** Where the built client lies. */
  clientDir: string
}

export class WrongSettings extends Error {}

const megabyte = 1_000_000
const demos = ['small', 'large', 'none'] as const
const logLevels = ['fatal', 'error', 'warn', 'info', 'debug', 'trace', 'silent']

/** An empty variable counts as one that is not set. */
export function readSettings(environment: Record<string, string | undefined>): Settings {
  const complaints: string[] = []
  function read<T>(name: string, fallback: T, parse: (value: string) => T | undefined, expected: string): T {
    const value = environment[name]
    if (!value) return fallback
    const parsed = parse(value)
    if (parsed === undefined) complaints.push(`${name} must be ${expected}.`)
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
    // Whoever brings a hotel of her own wants no other.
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
    // The key goes along with every request.
    wikiUrl: read<string | undefined>(
      'WIKI_URL',
      undefined,
      value => (isOutsideHttps(value) ? value : undefined),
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
    complaints.push('TERMS_URL and PRIVACY_URL are set together, or not at all.')
  if (complaints.length) throw new WrongSettings(complaints.join('\n'))
  return settings
}
