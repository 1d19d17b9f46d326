import type { Quest } from '../../api/checklists.ts'
import type { FinishType, RepeatRule, TaskPriority } from '../../api/tasks.ts'
import type { Duty } from './duties.ts'

export interface DemoTask {
  /** 0 is the English hotel, 1 the German one, 2 the head office. */
  house: number
  /** "TASK" when absent. */
  type?: string
  title: string
  text?: string
  by: string
  /** Logins of people, and groups by their duty. */
  to: (string | Duty)[]
  observers?: string[]
  hoursAgo: number
  /** Days from today, and the hour. */
  due?: [days: number, hour: number]
  repeat?: Partial<RepeatRule>
  place?: string
  category?: string
  priority?: TaskPriority
  finishType?: FinishType
  /** What the creator asks for: to accept, to confirm, a result; or that only she reads it. */
  asks?: ('acception' | 'evaluation' | 'result' | 'private')[]
  checklist?: keyof typeof checklists
  /** The items that are answered already: how, and for some with which words. */
  answers?: { by: string; hoursAgo: number; states: (string | [state: string, response: string])[] }
  steps?: { by: string; action: string; hoursAgo: number; result?: string; fields?: Record<string, string> }[]
  parked?: [state: string, reason: string]
  files?: string[]
  fields?: Record<string, string>
}

const quest = (quest: string, more: Partial<Quest> = {}): Quest => ({
  quest: `<p>${quest}</p>`,
  questType: 'quest',
  response: 'none',
  ...more,
})
const headline = (text: string) => quest(text, { questType: 'headline' })
const check = (text: string, createEntry?: 'repair' | 'task') =>
  quest(text, {
    questType: 'status',
    meta: { statusOption: 'o/n/a', createEntry, typeOption: 'none', locationOption: 'task' },
  })
const stop = (name: string) =>
  quest('', { questType: 'checkpoint', meta: { location: [{ type: 'tag', name, shortName: name }] } })

/** With every kind of item that there is. */
export const checklists = {
  tap: [
    headline('At the room'),
    quest('Ask at the desk whether the guest is in'),
    quest('Close the stopcock below the sink'),
    headline('Repair'),
    quest('Which seal was worn out?', {
      response: 'select',
      meta: { selectOptions: ['Cartridge', 'Aerator', 'Spout', 'Something else'] },
    }),
    quest('Drops a minute before the repair', {
      response: 'number',
      meta: { numberMin: '0', numberMax: '200', numberStep: '1' },
    }),
    quest('Part number of the new seal', { response: 'required' }),
    check('Does it hold when it is closed?', 'repair'),
    quest('Anything else you saw in the bathroom', { response: 'optional' }),
  ],
  coldStore: [
    headline('Morning'),
    quest('Temperature of the cold store in °C', {
      response: 'number',
      meta: { numberMin: '0', numberMax: '7', numberStep: '0.1' },
    }),
    quest('Temperature of the freezer in °C', {
      response: 'number',
      meta: { numberMin: '-30', numberMax: '-15', numberStep: '0.5' },
    }),
    check('Is everything covered and labelled?', 'task'),
    quest('What had to be thrown away?', { response: 'optional' }),
  ],
  room: [
    headline('Bathroom'),
    check('Tiles and joints clean'),
    check('Towels complete'),
    headline('Room'),
    check('Lights work', 'repair'),
    check('Television works', 'repair'),
    check('Minibar filled'),
  ],
  night: [
    stop('Front desk'),
    check('Main door locked', 'repair'),
    stop('Car park'),
    quest('Barrier closed'),
    stop('Pool'),
    quest('Nobody in the water'),
    check('Lights out'),
    stop('Boiler room'),
    quest('Pressure in bar', { response: 'number', meta: { numberMin: '1', numberMax: '2,5', numberStep: '0.1' } }),
  ],
  arrival: [
    quest('Key cards made'),
    quest('Welcome letter in the rooms'),
    quest('Coach has a place to park'),
    quest('Dinner time agreed with the guide', { response: 'required' }),
  ],
  fruehstueck: [
    headline('Vor 6:30 Uhr'),
    quest('Kaffeemaschine spülen'),
    quest('Buffet aufbauen'),
    quest('Temperatur der Kühltheke in °C', {
      response: 'number',
      meta: { numberMin: '0', numberMax: '7', numberStep: '0.1' },
    }),
    check('Allergene ausgezeichnet'),
  ],
} satisfies Record<string, Quest[]>

/** Entries of every kind and in every state, around today. */
export const tasks: DemoTask[] = [
  {
    ...{ house: 0, type: 'REPAIR', title: 'Tap drips', by: 'reception', to: ['technician'], hoursAgo: 20 },
    text: '<p>The guest stays until Sunday and sleeps lightly. She is out between <b>10 and 12</b>.</p>',
    ...{ place: '214', category: 'Taps', priority: 'high', checklist: 'tap', files: ['tap in 214.jpg'] },
  },
  {
    ...{ house: 0, type: 'REPAIR', title: 'Lift stops between floors', by: 'manager', to: ['technician', 'external'] },
    ...{ hoursAgo: 5, place: 'Lifts', priority: 'max', finishType: 'coop', files: ['lift noise.mp4'] },
    text: '<p>Second time this week. Nobody was inside.</p>',
    steps: [{ by: 'technician', action: 'process', hoursAgo: 4 }],
  },
  {
    ...{ house: 0, type: 'REPAIR', title: 'Lift button on floor 4 stays dark', by: 'housekeeping', to: [] },
    ...{ hoursAgo: 3, place: 'Lifts', category: 'Lift', priority: 'normal' },
  },
  {
    ...{ house: 0, type: 'REPAIR', title: 'Air conditioning is loud', by: 'reception', to: ['technics'], hoursAgo: 50 },
    ...{ place: '305', category: 'Noise', priority: 'normal', asks: ['acception'] },
  },
  {
    ...{ house: 0, type: 'REPAIR', title: 'Shower door hangs askew', by: 'housekeeping', to: ['technician'] },
    ...{ hoursAgo: 90, place: '118', category: 'Glass door', priority: 'low' },
    parked: ['spareParts', '<p>The hinge comes on Thursday.</p>'],
  },
  {
    ...{
      house: 0,
      type: 'REPAIR',
      title: 'Bedside light flickers',
      by: 'housekeeping',
      to: ['technician'],
      hoursAgo: 70,
    },
    ...{ place: '412', category: 'Bedside', asks: ['evaluation', 'result'] },
    steps: [{ by: 'technician', action: 'do', hoursAgo: 2, result: '<p>New bulb, and the socket is tight again.</p>' }],
  },
  {
    ...{ house: 0, type: 'REPAIR', title: 'Key card reader slow', by: 'reception', to: ['technician'], hoursAgo: 130 },
    ...{ place: '509', category: 'Key card reader' },
    steps: [
      { by: 'technician', action: 'process', hoursAgo: 101 },
      { by: 'technician', action: 'do', hoursAgo: 100, result: '<p>Battery changed.</p>' },
    ],
  },
  {
    ...{ house: 0, type: 'REPAIR', title: 'Pool lamp is out', by: 'manager', to: ['technician'], hoursAgo: 30 },
    ...{ place: 'Pool', category: 'Lights', files: ['pool.jpg'], due: [-1, 16] },
  },
  {
    ...{ house: 0, type: 'GUEST', title: 'Two more pillows', by: 'reception', to: ['rooms'], hoursAgo: 0.5 },
    ...{ place: '301', category: 'Pillows and blankets', priority: 'high' },
  },
  {
    ...{
      house: 0,
      type: 'GUEST',
      title: 'Taxi to the station at 6:15',
      by: 'reception',
      to: ['reception'],
      hoursAgo: 9,
    },
    ...{ place: '122', category: 'Taxi' },
    text: '<p>Three people, much luggage.</p>',
  },
  {
    ...{ house: 0, type: 'GUEST', title: 'Cot in the room', by: 'reception', to: ['housekeeping'], hoursAgo: 26 },
    ...{ place: '416', category: 'Cot' },
    steps: [{ by: 'housekeeping', action: 'do', hoursAgo: 24 }],
  },
  {
    ...{ house: 0, type: 'GUEST', title: 'Noise from the room above', by: 'reception', to: ['manager'], hoursAgo: 11 },
    ...{ place: '203', category: 'Noise', priority: 'max' },
    steps: [{ by: 'manager', action: 'process', hoursAgo: 10 }],
  },
  {
    ...{ house: 0, title: 'Coach group from Bergen arrives', by: 'manager', to: ['reception', 'housekeeping'] },
    ...{ hoursAgo: 60, due: [0, 15], place: 'Lobby', category: 'Groups', finishType: 'coop', checklist: 'arrival' },
    text: '<p>42 guests, 21 rooms on floors 2 and 3. The guide is called Ingrid Solberg.</p>',
    answers: { by: 'reception', hoursAgo: 1, states: ['done', 'done'] },
  },
  {
    ...{ house: 0, title: 'Count the cash', by: 'manager', to: ['reception'], hoursAgo: 900, due: [-7, 22] },
    ...{ repeat: { type: 'daily' }, category: 'Cash desk', asks: ['result', 'private'] },
  },
  {
    ...{ house: 0, title: 'Read the fire safety rules', by: 'manager', to: ['frontOffice', 'rooms', 'technics'] },
    ...{ hoursAgo: 100, due: [3, 18], finishType: 'all', category: 'Fire safety', files: ['Fire drill.pdf'] },
    steps: [
      { by: 'technician', action: 'do', hoursAgo: 80 },
      { by: 'reception', action: 'process', hoursAgo: 20 },
    ],
  },
  {
    ...{ house: 0, title: 'Send the offer for the Larsen wedding', by: 'manager', to: ['reception'], hoursAgo: 75 },
    ...{ due: [-2, 12], category: 'Weddings', priority: 'high', observers: ['admin'] },
  },
  {
    ...{
      house: 0,
      title: 'Order new name badges',
      by: 'reception',
      to: ['reception'],
      hoursAgo: 200,
      category: 'Purchasing',
    },
  },
  {
    ...{
      house: 0,
      title: 'Try the new coffee',
      by: 'manager',
      to: ['food', 'reception'],
      hoursAgo: 300,
      due: [-10, 10],
    },
    ...{ category: 'Breakfast' },
    steps: [{ by: 'reception', action: 'do', hoursAgo: 240, result: '<p>Stronger, and better with milk.</p>' }],
  },
  {
    ...{ house: 0, title: 'Water the plants in the lobby', by: 'housekeeping', to: ['housekeeping'], hoursAgo: 700 },
    ...{ due: [-7, 9], repeat: { type: 'weekly', dayOfWeek: [1, 4] }, place: 'Lobby' },
  },
  {
    ...{ house: 0, title: 'Descale the coffee machines', by: 'manager', to: ['food'], hoursAgo: 600, due: [-21, 14] },
    ...{ repeat: { type: 'monthly' }, place: 'Kitchen', category: 'Kitchen' },
  },
  {
    ...{ house: 0, title: 'Test the emergency lights', by: 'manager', to: ['technician'], hoursAgo: 400, due: [5, 7] },
    ...{ repeat: { type: 'monthCount', rate: 3 }, category: 'Safety', priority: 'high' },
  },
  {
    ...{ house: 0, title: 'Prepare <b>Donaudampfschifffahrtsgesellschaft</b> & friends’ meeting in “Room Lighthouse”' },
    ...{
      by: 'reception',
      to: ['manager'],
      hoursAgo: 12,
      due: [1, 8.5],
      place: 'Room Lighthouse',
      category: 'Conferences',
    },
  },
  {
    ...{ house: 0, title: 'Cold store: temperatures', by: 'manager', to: ['food', 'technician'], hoursAgo: 800 },
    ...{ due: [-7, 8], repeat: { type: 'daily' }, place: 'Cold store', category: 'Hygiene', checklist: 'coldStore' },
  },
  {
    ...{
      house: 0,
      type: 'WALK',
      title: 'Night round',
      by: 'manager',
      to: ['frontOffice', 'technician'],
      hoursAgo: 500,
    },
    ...{ due: [-7, 23], repeat: { type: 'daily' }, category: 'Safety', checklist: 'night', finishType: 'coop' },
  },
  {
    ...{ house: 0, type: 'INSPECTION', title: 'Inspect room 507', by: 'manager', to: ['housekeeping'], hoursAgo: 8 },
    ...{ due: [0, 14], place: '507', category: 'Guest rooms', checklist: 'room' },
    answers: { by: 'housekeeping', hoursAgo: 2, states: ['done', 'done', ['problem', 'The left one is dark']] },
  },
  {
    ...{ house: 0, type: 'INSPECTION', title: 'Inspect room 508', by: 'manager', to: ['housekeeping'], hoursAgo: 32 },
    ...{ due: [-1, 14], place: '508', category: 'Guest rooms', checklist: 'room' },
    answers: {
      by: 'housekeeping',
      hoursAgo: 26,
      states: ['done', 'done', 'done', ['skipped', 'Being replaced'], 'done'],
    },
    steps: [{ by: 'housekeeping', action: 'do', hoursAgo: 25.5 }],
  },
  {
    ...{ house: 0, type: 'LOSTANDFOUND', title: 'Grey scarf', by: 'housekeeping', to: ['frontOffice'], hoursAgo: 7 },
    ...{ place: '219', category: 'Clothing', fields: { storage: 'Shelf 3, behind the front desk' } },
  },
  {
    ...{ house: 0, type: 'LOSTANDFOUND', title: 'Phone with a red cover', by: 'reception', to: ['frontOffice'] },
    ...{ hoursAgo: 49, place: 'Bar', category: 'Phones', priority: 'high', fields: { storage: 'Safe' } },
    steps: [{ by: 'reception', action: 'do', hoursAgo: 28, fields: { owner: 'Mrs Lindqvist, room 117' } }],
  },
  {
    ...{ house: 1, title: 'Frühstücksbuffet öffnen', by: 'manager', to: ['food', 'manager'], hoursAgo: 900 },
    ...{ due: [-7, 6.5], repeat: { type: 'daily' }, checklist: 'fruehstueck', finishType: 'coop' },
  },
  {
    ...{ house: 1, title: 'Dienstplan für nächste Woche', by: 'manager', to: ['manager'], hoursAgo: 90, due: [2, 12] },
    priority: 'high',
  },
  {
    ...{ house: 1, type: 'REPAIR', title: 'Heizkörper wird nicht warm', by: 'manager', to: ['technics'], hoursAgo: 15 },
    ...{ place: '203', priority: 'high' },
  },
  {
    ...{ house: 1, type: 'REPAIR', title: 'Vorhangschiene lose', by: 'manager', to: ['technics'], hoursAgo: 80 },
    ...{ place: '311', priority: 'low' },
  },
  {
    ...{
      house: 1,
      type: 'GUEST',
      title: 'Babybett bis 18 Uhr',
      by: 'manager',
      to: ['rooms'],
      hoursAgo: 3,
      place: '108',
    },
  },
  {
    ...{
      house: 2,
      title: 'Collect the monthly figures',
      by: 'headoffice',
      to: ['manager', 'headoffice'],
      hoursAgo: 300,
    },
    ...{ due: [-4, 17], repeat: { type: 'monthly' }, finishType: 'all' },
  },
]
