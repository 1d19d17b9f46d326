/*
 * Describes three demo houses with their modules, departments and wording, and can grow them into
 * a chain. Shared parts, the list of modules and the base of the lost and found tool, are spread
 * into the hotels, which then add or remove what differs. The chain copies Seaview once for each
 * town and recomputes the staff of every house, including the three written out here.
 */
import type { TmToolRecord, Wording } from '../../api/directory.ts'
import { languages } from '../gettext.ts'

export interface Department {
  name: string
  color: string
  /** The words under which the group is suggested. */
  tags: string[]
  positions: string[]
}

/**
 * Language and time zone are required, so each house states them itself, and a copy takes them
 * over from its pattern.
 */
export interface House {
  name: string
  mainColor: string
  language: string
  timezone: string
  products: string[]
  tmTools: TmToolRecord[]
  wording: Wording
  departments: Department[]
  /** How many people work here, besides those who sign in by their role. */
  staff: number
}

/**
 * Common to the two hotels; the head office writes out its own shorter list. A module added here
 * reaches Seaview, its copies and Hotel am Park.
 */
const hotelModules = [
  'home',
  'handovers',
  'news',
  'ideas',
  'handbook',
  'tasks2',
  'calendar2',
  'repairTool',
  'guestRequest',
  'housekeeping',
]

/**
 * The part of the tool that doesn't depend on the language. It has no name or titles, so each
 * house that spreads it has to add them.
 */
const lostAndFound = {
  key: 'lostAndFound',
  icon: 'lostAndFound',
  productName: 'lostAndFound',
  accessedType: 'lostAndFound',
  v2_tasks_type: 'LOSTANDFOUND',
  baseCtrl: 'lostAndFound',
}

const seaview: House = {
  name: 'Seaview Hotel',
  mainColor: '0b6b62',
  language: languages.english.ID,
  timezone: 'Europe/London',
  products: [...hotelModules, 'assets', 'ppm', 'memberlist', 'dashboard', 'dashboardMobile', 'lostAndFound'],
  tmTools: [
    {
      ...lostAndFound,
      name: 'Lost and found',
      titleListing: 'Lost and found',
      titleDetail: 'Lost item',
      additionalFields: [{ name: 'storage', label: 'Kept at' }],
    },
  ],
  wording: {},
  departments: [
    { name: 'Management', color: '4b3f8f', tags: ['office'], positions: ['Deputy manager', 'Sales manager'] },
    {
      name: 'Reception',
      color: '1f5fa8',
      tags: ['front office'],
      positions: ['Receptionist', 'Night porter', 'Concierge'],
    },
    { name: 'Housekeeping', color: '0b6b62', tags: ['rooms'], positions: ['Room attendant', 'Floor supervisor'] },
    {
      name: 'Kitchen',
      color: '8a4b08',
      tags: ['food'],
      positions: ['Chef de partie', 'Commis chef', 'Kitchen porter'],
    },
    { name: 'Restaurant and bar', color: '8f2d56', tags: ['food'], positions: ['Waiter', 'Bartender'] },
    { name: 'Technical service', color: '5a6675', tags: ['repairs'], positions: ['Technician', 'Caretaker'] },
  ],
  staff: 25,
}

/**
 * Of the ten common modules nine remain without ideas, and two are added, which makes eleven.
 */
const amPark: House = {
  name: 'Hotel am Park',
  mainColor: '7a2e3a',
  language: languages.german.ID,
  timezone: 'Europe/Berlin',
  products: [...hotelModules.filter(module => module !== 'ideas'), 'memberlist', 'lostAndFound'],
  tmTools: [{ ...lostAndFound, name: 'Fundsachen', titleListing: 'Fundsachen', titleDetail: 'Fundsache' }],
  wording: { handover: 'Übergabe', handovers: 'Übergaben', handbook: 'Wissen', housekeeping: 'Etage' },
  departments: [
    {
      name: 'Direktion',
      color: '4b3f8f',
      tags: ['Büro'],
      positions: ['Stellvertretende Direktion', 'Verkaufsleitung'],
    },
    { name: 'Empfang', color: '1f5fa8', tags: ['Front Office'], positions: ['Rezeption', 'Nachtportier'] },
    { name: 'Etage', color: '0b6b62', tags: ['Zimmer'], positions: ['Zimmerreinigung', 'Hausdame'] },
    { name: 'Küche', color: '8a4b08', tags: ['Gastronomie'], positions: ['Köchin', 'Jungkoch', 'Spülküche'] },
    { name: 'Restaurant', color: '8f2d56', tags: ['Gastronomie'], positions: ['Service', 'Restaurantleitung'] },
    { name: 'Technik', color: '5a6675', tags: ['Reparaturen'], positions: ['Haustechnik'] },
  ],
  staff: 20,
}

/**
 * Has neither the lostAndFound module nor its tool; the two hotels have both.
 */
const headOffice: House = {
  name: 'Harbour Hotels Head Office',
  mainColor: '24476b',
  language: languages.english.ID,
  timezone: 'Europe/London',
  products: ['home', 'news', 'ideas', 'handbook', 'tasks2', 'calendar2', 'memberlist'],
  tmTools: [],
  wording: {},
  departments: [
    { name: 'Finance', color: '8a4b08', tags: ['office'], positions: ['Accountant', 'Controller'] },
    { name: 'People', color: '8f2d56', tags: ['office'], positions: ['Recruiter', 'Training manager'] },
    { name: 'Purchasing', color: '1f5fa8', tags: ['office'], positions: ['Buyer'] },
  ],
  staff: 8,
}

const towns =
  'Aberdeen Antwerp Athens Barcelona Bergen Bilbao Bordeaux Bremen Brest Bristol Cadiz Calais Cardiff Copenhagen Cork Dieppe Dover Dublin Dubrovnik Galway Gdansk Genoa Ghent Gothenburg Hamburg Helsinki Izmir Kiel Lisbon Liverpool Lübeck Malaga Malmö Marseille Naples Narvik Nice Odense Oslo Ostend Palermo Piraeus Porto Rijeka Rostock Rotterdam Split Stavanger Stockholm Tallinn Tarragona Trieste Turku Valencia Varna Venice Vigo'.split(
    ' ',
  )
const colors = ['0b6b62', '7a2e3a', '24476b', '4b3f8f', '8a4b08', '1b7340', '8f2d56']

export const smallGroup: House[] = [seaview, amPark, headOffice]

/** The small group, grown into a chain of 60 houses with this many people in all. */
export function largeChain(people: number): House[] {
  // Only name and color are replaced at this step, so all town hotels keep Seaview's language and
  // the time zone Europe/London, even Athens. The eighth town gets the first color again.
  const hotels = towns.map((town, at) => ({
    ...seaview,
    name: `Harbour Hotel ${town}`,
    mainColor: colors[at % colors.length]!,
  }))
  const houses = [...smallGroup, ...hotels]
  // The division rounds down, but the growing position makes up for it, so the sum equals people.
  // With 310 people the first 50 houses get 5 and the last ten get 6. With 30 people the first 30
  // houses, among them the small group, get none.
  return houses.map((house, at) => ({ ...house, staff: Math.floor((people + at) / houses.length) }))
}
