import type { DepartmentKey } from '../../core/org/departmentRights.ts'

/** Work that comes up regularly in a hotel. */
export interface Routine {
  type: string
  perDay: number
  /** How much of this work comes up in each hour from midnight on, one digit per hour. */
  rush: string
  /** How much of this work comes up on each day from Monday on, one digit per day. */
  week: string
  /** Average duration in minutes. */
  takes: number
  by: DepartmentKey[]
  doneBy: DepartmentKey
  /** Title and category, in both languages. */
  english: [title: string, category: string][]
  german: [title: string, category: string][]
}

export const routines: Routine[] = [
  {
    type: 'REPAIR',
    perDay: 2,
    rush: '000000159974322355421100',
    week: '9655567',
    takes: 300,
    by: ['rooms', 'frontOffice'],
    doneBy: 'technics',
    english: [
      ['Water runs off slowly', 'Drain'],
      ['Lamp beside the bed is out', 'Bedside'],
      ['Light flickers', 'Corridor'],
      ['Socket is loose', 'Sockets'],
      ['Radiator stays cold', 'Radiator'],
      ['Air conditioning drips', 'Water leak'],
      ['Card reader stays red', 'Key card reader'],
      ['Curtain has come off', 'Curtains and blinds'],
      ['Television finds no channels', 'Television'],
      ['Chair wobbles', 'Chairs and tables'],
    ],
    german: [
      ['Wasser läuft langsam ab', 'Abfluss'],
      ['Lampe am Bett geht nicht', 'Nachttisch'],
      ['Licht flackert', 'Flur'],
      ['Steckdose ist lose', 'Steckdosen'],
      ['Heizkörper bleibt kalt', 'Heizkörper'],
      ['Klimaanlage tropft', 'Klimaanlage'],
      ['Kartenleser bleibt rot', 'Kartenleser'],
      ['Vorhang hängt herunter', 'Vorhänge und Jalousien'],
    ],
  },
  {
    type: 'GUEST',
    perDay: 3,
    rush: '210001479532222348987654',
    week: '4445899',
    takes: 25,
    by: ['frontOffice'],
    doneBy: 'rooms',
    english: [
      ['Fresh towels', 'Towels'],
      ['Another blanket', 'Pillows and blankets'],
      ['Cot for a baby', 'Cot'],
      ['Help with suitcases', 'Luggage'],
      ['Taxi to the airport', 'Taxi'],
      ['Wake-up call at six', 'Wake-up call'],
      ['Neighbours are loud', 'Noise'],
      ['Too warm at night', 'Temperature'],
    ],
    german: [
      ['Frische Handtücher', 'Handtücher'],
      ['Noch eine Decke', 'Kissen und Decken'],
      ['Hilfe mit den Koffern', 'Gepäck'],
      ['Taxi zum Flughafen', 'Taxi'],
      ['Weckruf um sechs', 'Weckruf'],
      ['Nachbarn sind laut', 'Lärm'],
    ],
  },
  {
    type: 'TASK',
    perDay: 1,
    rush: '000000267876555665443210',
    week: '9877742',
    takes: 600,
    by: ['management'],
    doneBy: 'frontOffice',
    english: [
      ['Call the florist', 'Purchasing'],
      ['Write the signs for the conference', 'Conferences'],
      ['Greet the regulars', 'VIP'],
      ['Check the first aid boxes', 'First aid'],
    ],
    german: [
      ['Blumen bestellen', 'Einkauf'],
      ['Schilder für die Tagung schreiben', 'Veranstaltungen'],
      ['Stammgäste begrüßen', 'VIP'],
    ],
  },
  {
    type: 'LOSTANDFOUND',
    perDay: 0.5,
    rush: '000000001379986432100000',
    week: '9444448',
    takes: 4000,
    by: ['rooms'],
    doneBy: 'frontOffice',
    english: [
      ['Umbrella', 'Other'],
      ['Charging cable', 'Chargers'],
      ['Woollen scarf', 'Clothing'],
      ['Earring', 'Jewellery'],
      ['Cuddly rabbit', 'Toys'],
    ],
    german: [
      ['Regenschirm', 'Sonstiges'],
      ['Ladekabel', 'Ladegeräte'],
      ['Wollschal', 'Kleidung'],
      ['Ohrring', 'Schmuck'],
    ],
  },
]

/** Locations that users typed instead of selecting one. */
export const otherPlaces = {
  english: ['Behind the bar', 'Bicycle stand', 'Stairs to the beach'],
  german: ['Hinter der Bar', 'Fahrradständer', 'Treppe zum Hof'],
}

/** Weeks with more work, in which each task also takes longer: how many weeks ago, and by which factor. */
export const badWeeks = new Map([
  [2, 1.7],
  [9, 2.4],
  [23, 2],
  [38, 2.8],
])
