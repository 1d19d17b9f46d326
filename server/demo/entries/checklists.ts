/*
 * Builds the checklists that demo tasks and handovers refer to by key. Four small helpers produce
 * the items: `quest` sets the defaults, and the other three call it with the settings of their
 * type. The lists are flat, so a headline or a stop is tied to the items after it by order alone.
 * `satisfies` checks each item but keeps the literal keys, from which `DemoPost` and `DemoTask`
 * derive the names they accept; renaming a key means changing those entries too.
 */
import type { Quest } from '../../../api/tasks/checklists.ts'

/**
 * `more` is spread last, so it replaces the defaults: with { response: 'number' }, the item keeps
 * the type "quest" but asks for a number. The spread is shallow, so `meta` is taken over as a
 * whole. The text goes into the paragraph unescaped and is therefore HTML.
 */
const quest = (quest: string, more: Partial<Quest> = {}): Quest => ({
  quest: `<p>${quest}</p>`,
  questType: 'quest',
  response: 'none',
  ...more,
})
/**
 * Keeps the default response "none", so it only structures the list.
 */
const headline = (text: string) => quest(text, { questType: 'headline' })
/**
 * `createEntry` is the kind of entry that the item offers to create. check('Lights work',
 * 'repair') sets it to "repair"; check('Towels complete') leaves it undefined.
 */
const check = (text: string, createEntry?: 'repair' | 'task' | 'handover') =>
  quest(text, {
    questType: 'status',
    meta: { statusOption: 'o/n/a', createEntry, typeOption: 'none' },
  })
/**
 * The name goes into `meta.location` and not into the text: stop('Pool') yields one tag with
 * "Pool" as both its name and its short name.
 */
const stop = (name: string) =>
  quest('', { questType: 'checkpoint', meta: { location: [{ type: 'tag', name, shortName: name }] } })

/** Checklists of the demo hotels. Together, they contain every type of item. */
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
  pool: [
    headline('Before the first guest'),
    quest('Switch on the pump and the lights'),
    quest('Water temperature in °C', {
      response: 'number',
      meta: { numberMin: '26', numberMax: '30', numberStep: '0.5' },
    }),
    quest('Towels on the shelves', { response: 'select', meta: { selectOptions: ['full', 'half', 'empty'] } }),
    check('Are the showers clean?', 'repair'),
  ],
  fireDoors: [
    check('Ground floor', 'repair'),
    check('Floors 1 to 3', 'repair'),
    check('Floors 4 to 6', 'repair'),
    check('Cellar and garage', 'repair'),
  ],
  arrival: [
    quest('Key cards made'),
    quest('Welcome letter in the rooms'),
    quest('Coach has a place to park'),
    quest('Dinner time agreed with the guide', { response: 'required' }),
  ],
  lateArrival: [
    quest('Baby cot in 305'),
    quest('Key cards and registration form'),
    quest('Supper and milk in the fridge'),
    check('Is the air conditioning quiet?', 'repair'),
    check('Is there a taxi as soon as they have landed?', 'handover'),
  ],
  rundgang: [
    stop('Empfang'),
    check('Haupteingang abgeschlossen', 'repair'),
    stop('Parkplatz'),
    quest('Schranke geschlossen'),
    stop('Heizungsraum'),
    quest('Druck in bar', { response: 'number', meta: { numberMin: '1', numberMax: '2,5', numberStep: '0.1' } }),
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
