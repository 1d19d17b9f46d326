import type { Quest } from '../../../api/tasks/checklists.ts'
import type { Series } from '../../../api/time/repeats.ts'

export interface Machine {
  name: string
  type: string
  /** The name of a location. */
  place: string
  /** Exact position of the machine within its location. */
  at?: string
  supplier?: string
  description?: string
  cost?: number
  /** Age of the machine in years. `lasts` is its expected lifetime. */
  years: number
  lasts?: number
  status?: string
  counter?: Counter
  isTagged?: true
  /** Custom fields by name. Dates are days from today. */
  fields?: Record<string, string | number>
}

interface Counter {
  type: string
  unit: string
  /** Current reading of the meter. `weekly` is its average increase per week. */
  value: number
  weekly: number
  /** Whether the reading increases faster in winter. */
  isWarming?: true
}

const fireDoors = [1, 2, 3, 4, 5, 6].map((floor): Machine => ({
  name: `Fire door ${floor}`,
  type: 'Fire doors',
  place: `Floor ${floor}`,
  at: 'At the north stairs',
  supplier: 'Hallam Doors',
  cost: 1850,
  years: 9,
  lasts: 25,
}))

export const machines: Machine[] = [
  {
    name: 'Boiler 1',
    type: 'Boilers',
    place: 'Boiler room',
    supplier: 'Thornley Heating',
    description: 'Stands by, and helps on cold days.',
    cost: 18_400,
    years: 14,
    lasts: 18,
    fields: { 'Power in kW': 180, 'Serial number': 'TH-180-2291' },
  },
  {
    name: 'Boiler 2',
    isTagged: true,
    type: 'Boilers',
    place: 'Boiler room',
    supplier: 'Thornley Heating',
    description: 'Heats the house and the water of floors 1 to 6. The stopcock is behind it, on the left.',
    cost: 24_900,
    years: 4,
    lasts: 18,
    counter: { type: 'gas', unit: 'm³', value: 86_410, weekly: 670, isWarming: true },
    fields: { 'Power in kW': 240, 'Serial number': 'TH-240-8107' },
  },
  {
    name: 'Hot water pump',
    type: 'Pumps',
    place: 'Boiler room',
    supplier: 'Thornley Heating',
    cost: 1240,
    years: 4,
    lasts: 10,
    fields: { 'Power in kW': 1, 'Serial number': 'HP-5520' },
  },
  {
    name: 'Pool pump',
    isTagged: true,
    type: 'Pumps',
    place: 'Pool',
    at: 'Behind the white door',
    supplier: 'Bluewater Pools',
    cost: 3100,
    years: 6,
    lasts: 10,
    counter: { type: 'operatingHours', unit: 'h', value: 41_870, weekly: 112 },
    fields: { 'Power in kW': 2, 'Serial number': 'BW-300' },
  },
  {
    name: 'Sauna heater',
    type: 'Heating and water',
    place: 'Sauna',
    supplier: 'Bluewater Pools',
    cost: 2700,
    years: 6,
    lasts: 12,
    fields: { 'Power in kW': 18, 'Serial number': 'SH-18' },
  },
  {
    name: 'Roof ventilation',
    type: 'Air and cooling',
    place: 'Floor 6',
    at: 'Roof',
    cost: 31_000,
    years: 11,
    lasts: 20,
  },
  {
    name: 'Air conditioning Harbour',
    type: 'Air and cooling',
    place: 'Room Harbour',
    supplier: 'Coldwell Air',
    cost: 4200,
    years: 3,
    lasts: 12,
  },
  {
    name: 'Air conditioning Lighthouse',
    type: 'Air and cooling',
    place: 'Room Lighthouse',
    supplier: 'Coldwell Air',
    cost: 4200,
    years: 3,
    lasts: 12,
    status: 'outOfOrder',
    description: 'Drips since the summer. A new condensate pump is ordered.',
  },
  {
    name: 'Guest lift',
    isTagged: true,
    type: 'Lifts',
    place: 'Lifts',
    supplier: 'Upward Lifts',
    cost: 68_000,
    years: 12,
    lasts: 25,
    fields: { People: 8, 'Next official check': 180 },
  },
  {
    name: 'Service lift',
    isTagged: true,
    type: 'Lifts',
    place: 'Kitchen',
    supplier: 'Upward Lifts',
    cost: 52_000,
    years: 12,
    lasts: 25,
    fields: { People: 12, 'Next official check': 180 },
  },
  ...fireDoors,
  { name: 'Fire alarm system', type: 'Fire protection', place: 'Front desk', cost: 22_000, years: 9, lasts: 15 },
  { name: 'Sprinkler pump', type: 'Fire protection', place: 'Basement', cost: 9800, years: 9, lasts: 20 },
  {
    name: 'Dishwasher',
    type: 'Kitchen',
    place: 'Dishwashing',
    supplier: 'Galley & Sons',
    cost: 8900,
    years: 2,
    lasts: 8,
  },
  {
    name: 'Cold store',
    type: 'Kitchen',
    place: 'Cold store',
    supplier: 'Coldwell Air',
    cost: 12_500,
    years: 7,
    lasts: 15,
  },
  { name: 'Old oven', type: 'Kitchen', place: 'Store', years: 17, status: 'inStore' },
  { name: 'Washing machine', type: 'Laundry', place: 'Laundry', cost: 7400, years: 5, lasts: 10 },
  { name: 'Tumble dryer', type: 'Laundry', place: 'Laundry', cost: 5100, years: 5, lasts: 10 },
  {
    name: 'Electricity meter',
    type: 'Meters',
    place: 'Basement',
    at: 'Meter cabinet',
    years: 8,
    counter: { type: 'electricity', unit: 'kWh', value: 1_204_330, weekly: 9100 },
  },
  {
    name: 'Water meter',
    type: 'Meters',
    place: 'Basement',
    at: 'Meter cabinet',
    years: 8,
    counter: { type: 'water', unit: 'm³', value: 58_212, weekly: 310 },
  },
  { name: 'Car park barrier', type: 'Outdoors', place: 'Car park', cost: 6100, years: 5, lasts: 12 },
]

const check = (text: string): Quest => ({
  quest: `<p>${text}</p>`,
  questType: 'status',
  response: 'none',
  meta: { statusOption: 'o/n/a', createEntry: 'repair', typeOption: 'none' },
})
const todo = (text: string): Quest => ({ quest: `<p>${text}</p>`, questType: 'quest', response: 'none' })
const number = (text: string, numberMin: string, numberMax: string, numberStep: string): Quest => ({
  quest: `<p>${text}</p>`,
  questType: 'quest',
  response: 'number',
  meta: { numberMin, numberMax, numberStep },
})

export interface MaintenancePlan {
  name: string
  every: Pick<Series, 'type' | 'rate'>
  /** Days until the next maintenance. */
  due: number
  /** Names of the machines that need this maintenance, or of their types. */
  of: string[]
  credits: number
  list: Quest[]
  /** Names of the machines whose meters are read. */
  reads?: string[]
}

export const maintenancePlans: MaintenancePlan[] = [
  {
    name: 'Pool water',
    every: { type: 'daily', rate: 1 },
    due: 0,
    of: ['Pool pump'],
    credits: 15,
    list: [
      number('Water temperature in °C', '20', '36', '0.5'),
      number('Chlorine in mg/l', '0', '3', '0.1'),
      todo('Empty the hair trap'),
    ],
  },
  {
    name: 'Meter readings',
    every: { type: 'weekly', rate: 1 },
    due: 0,
    of: ['Electricity meter'],
    credits: 10,
    list: [],
    reads: ['Electricity meter', 'Water meter', 'Boiler 2'],
  },
  {
    name: 'Emergency call of the lifts',
    every: { type: 'weekly', rate: 1 },
    due: 0,
    of: ['Lifts'],
    credits: 10,
    list: [check('Somebody answers within a minute'), check('Light and ventilation work')],
  },
  {
    name: 'Monthly check of the boiler room',
    every: { type: 'monthly', rate: 1 },
    due: 0,
    of: ['Boilers'],
    credits: 20,
    list: [
      number('Pressure in bar', '1', '2.5', '0.1'),
      check('No smell of gas'),
      check('Safety valve opens and closes'),
      todo('Wipe the floor'),
    ],
  },
  {
    name: 'Fire doors',
    every: { type: 'monthly', rate: 3 },
    due: 0,
    of: ['Fire doors'],
    credits: 5,
    list: [check('Closes by itself'), check('Nothing stands in the way'), check('Seals are whole')],
  },
  {
    name: 'Filters of the air conditioning',
    every: { type: 'monthly', rate: 3 },
    due: 5,
    of: ['Air and cooling'],
    credits: 25,
    list: [todo('Wash or change the filters'), todo('Clean the condensate tray')],
  },
  {
    name: 'Burner service',
    every: { type: 'annual', rate: 1 },
    due: 20,
    of: ['Boilers'],
    credits: 90,
    list: [todo('Clean the burner'), todo('Change the electrodes'), check('Exhaust values are within the limits')],
  },
]
