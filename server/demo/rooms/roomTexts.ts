import type { Quest } from '../../../api/tasks/checklists.ts'
import type { LabelOptions, LabelRole } from '../../../api/operations/works/labels.ts'
import { englishStory, germanStory, type Story } from './story.ts'

export interface DemoLabel {
  name: string
  color: string
  role?: LabelRole
  priority?: number
  credits?: number
  /** When the label applies: before an arrival, during a stay, or after a departure. */
  conditions: ('checkin' | 'stay' | 'checkout')[]
  options?: LabelOptions
  isPms?: true
  checklist?: string[]
}

/** An article of the minibar. `commodityID` is the type of goods, and `count` the number in a full minibar. */
export type DemoMinibarArticle = [title: string, price: number, commodityID: number, count: number]

/** The names and texts for rooms, in the language of the hotel. */
export interface RoomWords {
  publicAreas: string
  /** Names of the public areas in the tree of locations. */
  areaNames: string[]
  greenGuest: string
  single: string
  double: string
  suite: string
  cleaning: string
  inspection: string
  evening: string
  supervisors: string
  /** Checklists for each kind of work in a room. Each inner list contains a heading and its items. */
  departure: string[][]
  stayover: string[][]
  inspected: string[][]
  turndown: string[][]
  area: string[][]
  labels: DemoLabel[]
  /** Notes from the front desk. */
  traces: string[]
  guestNotes: string[]
  sentBack: string[]
  story: Story
  minibar: { name: string; articles: DemoMinibarArticle[] }
  pms: { system: string; request: string; notes: string; loyalty: string }
}

export const questsOf = (parts: string[][]): Quest[] =>
  parts.flatMap(([heading, ...items]) => [
    { quest: `<p>${heading}</p>`, questType: 'headline', response: 'none' },
    ...items.map((item): Quest => ({ quest: `<p>${item}</p>`, questType: 'quest', response: 'none' })),
  ])

const allCases: DemoLabel['conditions'] = ['checkin', 'stay', 'checkout']

/** Returns the room labels of the demo. Only their names and checklists depend on the language. */
const labels = (names: Record<string, string>, tasks: Record<string, string[]>): DemoLabel[] => [
  { name: names.cot!, color: '#4b3f8f', conditions: allCases, credits: 2, isPms: true, checklist: tasks.cot },
  { name: names.allergy!, color: '#8f2d56', conditions: allCases, credits: 3, isPms: true, checklist: tasks.allergy },
  {
    name: names.linen!,
    color: '#1f5fa8',
    role: 'linenChange',
    conditions: ['stay'],
    credits: 4,
    options: { repeatType: 'stayDays', repeatStep: 3 },
    checklist: tasks.linen,
  },
  {
    name: names.early!,
    color: '#b3261e',
    role: 'earlyCheckin',
    priority: 2,
    conditions: ['checkin', 'checkout'],
    options: { etaStart: 60, etaEnd: 13 * 60 + 30 },
  },
  {
    name: names.late!,
    color: '#8a5a00',
    role: 'lateCheckout',
    priority: 8,
    conditions: ['checkout'],
    options: { etdStart: 12 * 60, etdEnd: 18 * 60 },
  },
  {
    name: names.critical!,
    color: '#b3261e',
    role: 'critical',
    priority: 1,
    conditions: ['checkout'],
    options: { criticalTimeDiff: 120 },
  },
  {
    name: names.refresh!,
    color: '#0b6b62',
    role: 'refresh',
    conditions: ['checkin'],
    credits: 1,
    options: { refreshAfter: 3 },
    checklist: tasks.refresh,
  },
  {
    name: names.rush!,
    color: '#b3261e',
    role: 'rush',
    priority: 1,
    conditions: ['checkout'],
    options: { allowActivationForWorkUnit: true, allowDeactivationForWorkUnit: true },
  },
  {
    name: names.green!,
    color: '#1b7340',
    role: 'interval',
    conditions: ['stay'],
    options: { intervalApplyType: 'cleanEvery', cleaningStep: 3, isGreenOption: true },
  },
  { name: names.greenGuest!, color: '#1b7340', conditions: ['stay'], isPms: true },
  {
    name: names.windows!,
    color: '#5a6675',
    conditions: ['checkout', 'stay'],
    credits: 5,
    options: { allowActivationForWorkUnit: true, allowDeactivationForWorkUnit: true },
    checklist: tasks.windows,
  },
]

export const english: RoomWords = {
  publicAreas: 'Public areas',
  areaNames: ['Lobby', 'Restaurant', 'Bar', 'Conference', 'Gym', 'Pool', 'Staff rooms'],
  greenGuest: 'Goes without cleaning',
  single: 'Single room',
  double: 'Double room',
  suite: 'Suite',
  cleaning: 'Cleaning',
  inspection: 'Inspection',
  evening: 'Evening service',
  supervisors: 'Floor supervisors',
  departure: [
    ['Bathroom', 'Scrub shower, basin and toilet', 'Fresh towels and bath mat', 'Fill up soap and paper'],
    [
      'Bedroom',
      'Change the linen',
      'Make the beds',
      'Wipe desk, lamps and remote control',
      'Vacuum, also under the beds',
    ],
    ['Before you leave', 'Look for lost things', 'Heating to 19 degrees, lights off'],
  ],
  stayover: [
    ['Bathroom', 'Wipe basin and shower', 'Change the towels on the floor'],
    ['Bedroom', 'Make the beds', 'Empty the bins', 'Vacuum what shows'],
  ],
  inspected: [['Look at', 'No hair in the bathroom', 'Beds without folds', 'Nothing left behind', 'All lamps work']],
  turndown: [['Evening', 'Draw the curtains', 'Turn down the beds', 'Chocolate on the pillow']],
  area: [['Floor', 'Sweep and mop', 'Empty the bins', 'Wipe handles and switches']],
  labels: labels(
    {
      cot: 'Baby cot',
      allergy: 'Synthetic pillows',
      linen: 'Linen change',
      early: 'Early arrival',
      late: 'Late departure',
      critical: 'Tight change',
      refresh: 'Freshen up',
      rush: 'Rush',
      green: 'Green stay',
      greenGuest: 'Goes without cleaning',
      windows: 'Windows',
    },
    {
      cot: ['Put up the cot with its own linen'],
      allergy: ['Take out all feather pillows and duvets', 'Bring synthetic ones'],
      linen: ['Change all linen'],
      refresh: ['Let fresh air in', 'Run the taps for a minute', 'Wipe the dust'],
      windows: ['Clean the windows inside'],
    },
  ),
  traces: [
    'Flowers for the wedding day are at the desk',
    'Parcel for the guest lies in the luggage room',
    'Connecting door to the next room stays open',
    'Extra bed for the grandmother',
  ],
  guestNotes: ['Sleeps until noon', 'Speaks no English', 'Afraid of dogs', 'Here for the fifth time'],
  sentBack: ['Hair in the shower', 'The towels are missing'],
  story: englishStory,
  minibar: {
    name: 'Minibar',
    articles: [
      ['Still water', 2.5, 1, 2],
      ['Apple juice', 3.5, 1, 2],
      ['Cola', 3.5, 1, 2],
      ['Lager', 4.5, 2, 2],
      ['White wine', 9, 2, 1],
      ['Salted nuts', 3, 3, 1],
      ['Chocolate', 3, 3, 1],
      ['Toothbrush set', 4, 4, 1],
    ],
  },
  pms: { system: 'Reservations', request: 'Special request', notes: 'Remarks', loyalty: 'Guest card' },
}

export const german: RoomWords = {
  publicAreas: 'Öffentliche Bereiche',
  areaNames: ['Lobby', 'Restaurant', 'Tagungsraum Linde', 'Tagungsraum Ahorn', 'Personalräume'],
  greenGuest: 'Verzichtet auf Reinigung',
  single: 'Einzelzimmer',
  double: 'Doppelzimmer',
  suite: 'Suite',
  cleaning: 'Reinigung',
  inspection: 'Kontrolle',
  evening: 'Abendservice',
  supervisors: 'Hausdamen',
  departure: [
    ['Bad', 'Dusche, Waschbecken und WC putzen', 'Frische Handtücher und Badematte', 'Seife und Papier auffüllen'],
    [
      'Zimmer',
      'Bettwäsche wechseln',
      'Betten machen',
      'Tisch, Lampen und Fernbedienung abwischen',
      'Saugen, auch unter den Betten',
    ],
    ['Zum Schluss', 'Nach Vergessenem schauen', 'Heizung auf 19 Grad, Licht aus'],
  ],
  stayover: [
    ['Bad', 'Waschbecken und Dusche abwischen', 'Handtücher vom Boden wechseln'],
    ['Zimmer', 'Betten machen', 'Papierkörbe leeren', 'Saugen, wo man es sieht'],
  ],
  inspected: [['Ansehen', 'Keine Haare im Bad', 'Betten ohne Falten', 'Nichts vergessen', 'Alle Lampen gehen']],
  turndown: [['Abend', 'Vorhänge schließen', 'Betten aufdecken', 'Schokolade aufs Kissen']],
  area: [['Boden', 'Fegen und wischen', 'Papierkörbe leeren', 'Griffe und Schalter abwischen']],
  labels: labels(
    {
      cot: 'Babybett',
      allergy: 'Synthetische Kissen',
      linen: 'Wäschewechsel',
      early: 'Frühe Anreise',
      late: 'Späte Abreise',
      critical: 'Knapper Wechsel',
      refresh: 'Auffrischen',
      rush: 'Eilig',
      green: 'Grüner Aufenthalt',
      greenGuest: 'Verzichtet auf Reinigung',
      windows: 'Fenster',
    },
    {
      cot: ['Babybett mit eigener Wäsche aufstellen'],
      allergy: ['Alle Federkissen und -decken entfernen', 'Synthetische bringen'],
      linen: ['Gesamte Bettwäsche wechseln'],
      refresh: ['Lüften', 'Wasser eine Minute laufen lassen', 'Staub wischen'],
      windows: ['Fenster von innen putzen'],
    },
  ),
  traces: [
    'Blumen zum Hochzeitstag liegen am Empfang',
    'Ein Paket für den Gast liegt im Gepäckraum',
    'Zustellbett für die Großmutter',
  ],
  guestNotes: ['Schläft bis mittags', 'Spricht kein Deutsch', 'Zum fünften Mal hier'],
  sentBack: ['Haare in der Dusche', 'Die Handtücher fehlen'],
  story: germanStory,
  minibar: {
    name: 'Minibar',
    articles: [
      ['Mineralwasser', 2.5, 1, 2],
      ['Apfelschorle', 3.2, 1, 2],
      ['Pils', 4.2, 2, 2],
      ['Grauburgunder', 9.5, 2, 1],
      ['Gesalzene Nüsse', 3, 3, 1],
      ['Schokolade', 2.8, 3, 1],
    ],
  },
  pms: { system: 'Reservierungen', request: 'Sonderwunsch', notes: 'Bemerkungen', loyalty: 'Gästekarte' },
}
