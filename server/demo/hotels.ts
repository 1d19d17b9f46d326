/*
 * Describes the hotels of the demo as data and multiplies them for benchmarks. Three hand-written
 * houses form the small group: an English hotel, a German one and a head office without rooms.
 * largeChain copies the first of them for every town, then spreads the requested number of users
 * over all houses. Copies are shallow, so the town hotels share the departments, products and
 * options objects of Seaview; changing one of these in place would change it in all of them.
 */
import type { PasswordPolicyEntry } from '../../api/account/account.ts'
import type { QuorlEntry, QuorlGlobalsRecord, TmToolRecord, Wording } from '../../api/org/directory.ts'
import { hotelModules, lostAndFound, officeModules, defaultLostAndFound } from '../hotel/provisionQuorls.ts'
import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import type { DepartmentKey } from '../core/org/departmentRights.ts'
import { staff, type Colleague } from './people.ts'

export interface Department {
  name: string
  /**
   * Not unique within a hotel: the kitchen and the restaurant both have food.
   */
  duty: DepartmentKey
  /**
   * Six hex digits without a leading number sign, like mainColor.
   */
  color: string
  /** Search terms that suggest the group. */
  tags: string[]
  positions: string[]
}

interface Rooms {
  floors: number
  perFloor: number
}

export interface DemoHotel {
  name: string
  /** SVG shapes in a square of 80 pixels, drawn with white lines. */
  logo: string
  mainColor: string
  language: string
  /** Defaults to the time zone of this machine, so that it is daytime in the demo, too. */
  timezone?: string
  products: string[]
  tmTools: TmToolRecord[]
  wording: Wording
  departments: Department[]
  /**
   * Left out for a house without guest rooms, such as the head office.
   */
  rooms?: Rooms
  passwordPolicies?: PasswordPolicyEntry[]
  /** Additional fields in quorl.json and quorl/current.json. */
  options?: Partial<QuorlEntry>
  globals?: Partial<QuorlGlobalsRecord>
  /** The number of users, besides the demo logins. */
  staff: number
  /** The users with a portrait. All others are generated. */
  colleagues: Colleague[]
}

/**
 * This is also the pattern for the town hotels of largeChain, so a module, department or option
 * added here appears in 58 houses of the large chain. It sets no time zone and therefore gets the
 * one of the machine. The colleagues come from the first entry of the imported staff, while the
 * staff field is a plain number.
 */
const seaview: DemoHotel = {
  name: 'Seaview Hotel',
  logo: '<path d="M26 42a14 14 0 0 1 28 0M40 12v7M17 21l5 5M63 21l-5 5M14 52q6.5-7 13 0t13 0 13 0 13 0M25 66q5-6 10 0t10 0 10 0"/>',
  mainColor: '0b6b62',
  language: defaultLanguage,
  products: [
    ...hotelModules,
    'assets',
    'minibar',
    'ppm',
    'qvHistoryTab',
    'memberlist',
    'announcements',
    'moments',
    'lostAndFound',
    'facebookBot',
    'confluenceArticlesImport',
    'glitchExport',
  ],
  tmTools: [defaultLostAndFound],
  wording: {},
  departments: [
    {
      name: 'Management',
      duty: 'management',
      color: '4b3f8f',
      tags: ['office'],
      positions: ['Deputy manager', 'Sales manager'],
    },
    {
      name: 'Reception',
      duty: 'frontOffice',
      color: '1f5fa8',
      tags: ['front office'],
      positions: ['Receptionist', 'Night porter', 'Concierge'],
    },
    {
      name: 'Housekeeping',
      duty: 'rooms',
      color: '0b6b62',
      tags: ['rooms'],
      positions: ['Room attendant', 'Floor supervisor'],
    },
    {
      name: 'Kitchen',
      duty: 'food',
      color: '8a4b08',
      tags: ['food'],
      positions: ['Chef de partie', 'Commis chef', 'Kitchen porter'],
    },
    { name: 'Restaurant and bar', duty: 'food', color: '8f2d56', tags: ['food'], positions: ['Waiter', 'Bartender'] },
    {
      name: 'Technical service',
      duty: 'technics',
      color: '5a6675',
      tags: ['repairs'],
      positions: ['Technician', 'Caretaker'],
    },
    { name: 'Outside companies', duty: 'outside', color: '7b8794', tags: [], positions: ['Florist', 'Window cleaner'] },
  ],
  rooms: { floors: 6, perFloor: 25 },
  options: {
    resetPassword: { value: 'enabled' },
    personnelNumberActive: 1,
    hasExternalLinkFeature: 1,
    externalLinkClickPermission: 'alert-once',
    hasIframePermissionFeature: 1,
    iframeEmbedPermission: 'user-confirmation',
  },
  staff: 24,
  colleagues: staff[0]!,
}

/**
 * Has its own words for some modules, such as Wissen for the handbook, and no ideas module: the
 * filter removes that one entry and keeps the order of the others. Etage and Direktion are also
 * used as group names in handbook/german.ts, so rename them in both places.
 */
const amPark: DemoHotel = {
  name: 'Hotel am Park',
  logo: '<path d="M40 66V38M40 54l-10-9M40 47l9-8"/><path d="M40 14c15 0 23 9 21 20-1 10-9 15-21 15s-20-5-21-15c-2-11 6-20 21-20z"/>',
  mainColor: '7a2e3a',
  language: 'de_DE.utf8.stavora',
  timezone: 'Europe/Berlin',
  products: [...hotelModules.filter(module => module !== 'ideas'), 'memberlist', 'minibar', 'lostAndFound'],
  tmTools: [lostAndFound],
  wording: { handover: 'Übergabe', handovers: 'Übergaben', handbook: 'Wissen', housekeeping: 'Etage' },
  departments: [
    {
      name: 'Direktion',
      duty: 'management',
      color: '4b3f8f',
      tags: ['Büro'],
      positions: ['Stellvertretende Direktion', 'Verkaufsleitung'],
    },
    {
      name: 'Empfang',
      duty: 'frontOffice',
      color: '1f5fa8',
      tags: ['Front Office'],
      positions: ['Rezeption', 'Nachtportier'],
    },
    { name: 'Etage', duty: 'rooms', color: '0b6b62', tags: ['Zimmer'], positions: ['Zimmerreinigung', 'Hausdame'] },
    {
      name: 'Küche',
      duty: 'food',
      color: '8a4b08',
      tags: ['Gastronomie'],
      positions: ['Köchin', 'Jungkoch', 'Spülküche'],
    },
    {
      name: 'Restaurant',
      duty: 'food',
      color: '8f2d56',
      tags: ['Gastronomie'],
      positions: ['Service', 'Restaurantleitung'],
    },
    { name: 'Technik', duty: 'technics', color: '5a6675', tags: ['Reparaturen'], positions: ['Haustechnik'] },
    { name: 'Fremdfirmen', duty: 'outside', color: '7b8794', tags: [], positions: ['Gebäudereinigung'] },
  ],
  rooms: { floors: 5, perFloor: 22 },
  passwordPolicies: [{ generalSettings: true, charCount: 10, atLeastOneNumber: true }],
  options: { resetPassword: { value: 'enabledForMainAdmin' } },
  // Phones at the front desk are shared, so they lock when nobody uses them.
  globals: { mobilePinExpiration: 30 },
  staff: 19,
  colleagues: staff[1]!,
}

/**
 * Takes the third entry of the imported staff, so the order there has to match the three houses
 * here.
 */
const headOffice: DemoHotel = {
  name: 'Brightquay Head Office',
  logo: '<path d="M32 64l3-34h10l3 34zM30 30h20M35 30v-9h10v9M40 14v7M58 18l-8 4M58 32l-8-3M22 18l8 4M22 32l8-3"/>',
  mainColor: '24476b',
  language: defaultLanguage,
  products: officeModules,
  tmTools: [],
  wording: {},
  departments: [
    { name: 'Finance', duty: 'management', color: '8a4b08', tags: ['office'], positions: ['Accountant', 'Controller'] },
    { name: 'People', duty: 'office', color: '8f2d56', tags: ['office'], positions: ['Recruiter', 'Training manager'] },
    { name: 'Purchasing', duty: 'office', color: '1f5fa8', tags: ['office'], positions: ['Buyer'] },
  ],
  // The company manages the email addresses, so users can't change theirs.
  options: { userProfileRestrictions: { lockedProfileFields: { email: 1 } } },
  staff: 8,
  colleagues: staff[2]!,
}

/**
 * These are 57 towns, which make 60 houses with the small group. Adding a town changes that total
 * and the share of users per house.
 */
const towns =
  'Aberdeen Antwerp Athens Barcelona Bergen Bilbao Bordeaux Bremen Brest Bristol Cadiz Calais Cardiff Copenhagen Cork Dieppe Dover Dublin Dubrovnik Galway Gdansk Genoa Ghent Gothenburg Hamburg Helsinki Izmir Kiel Lisbon Liverpool Lübeck Malaga Malmö Marseille Naples Narvik Nice Odense Oslo Ostend Palermo Piraeus Porto Rijeka Rostock Rotterdam Split Stavanger Stockholm Tallinn Tarragona Trieste Turku Valencia Varna Venice Vigo'.split(
    ' ',
  )
const colors = ['0b6b62', '7a2e3a', '24476b', '4b3f8f', '8a4b08', '1b7340', '8f2d56']

export const smallGroup: DemoHotel[] = [seaview, amPark, headOffice]

/**
 * Returns a chain for benchmarks: the hotels of the small group and further ones, 60 in total. `people` is the number
 * of all their users.
 */
export function largeChain(people: number): DemoHotel[] {
  // The colleagues of Seaview are replaced by an empty list, otherwise each town would list the
  // same people. Colors repeat after seven hotels. Floors run from 5 to 8 and rooms per floor from
  // 23 to 25: Calais, at position 11, gets 8 floors with 25 rooms, 200 in all.
  const hotels = towns.map((town, at) => ({
    ...seaview,
    name: `Brightquay ${town}`,
    colleagues: [],
    mainColor: colors[at % colors.length]!,
    rooms: { floors: 5 + (at % 4), perFloor: 23 + (at % 3) },
  }))
  const houses = [...smallGroup, ...hotels]
  // Adding the position before dividing gives the remainder to the last houses, so the sum is
  // exactly people. With 125 people, positions 0 to 54 get 2 and the last five get 3: 110 + 15 =
  // 125. This also replaces the staff numbers written in the small group.
  return houses.map((house, at) => ({ ...house, staff: Math.floor((people + at) / houses.length) }))
}
