import type { DemoStay } from './generateStays.ts'

/** Creates the stay of a demo guest. `arrival` and `departure` are days from today. */
const stay = (arrival: number, departure: number, more: Partial<DemoStay> = {}): DemoStay => ({
  arrival,
  departure,
  eta: 15 * 60,
  etd: 10 * 60,
  adults: 2,
  children: 0,
  babies: 0,
  ...more,
})

/** Guests and closed rooms that the entries of the demo mention. */
export interface Story {
  guests: Record<string, DemoStay[]>
  closed: string[]
}

export const englishStory: Story = {
  guests: {
    112: [stay(-2, 0, { etd: 7 * 60, adults: 1 })],
    122: [stay(-2, 1, { etd: 6 * 60, adults: 3 })],
    203: [stay(-1, 1, { adults: 1 })],
    214: [stay(-3, 3, { adults: 1 })],
    301: [stay(-1, 2, { adults: 1 })],
    303: [stay(-1, 2, { children: 2 })],
    305: [stay(-3, 0, { etd: 8 * 60 }), stay(0, 4, { eta: 23 * 60 + 40, babies: 1 })],
    412: [stay(-2, 5, { children: 1 })],
    416: [stay(-2, 2, { babies: 1 })],
    508: [stay(-1, 3)],
    610: [stay(-2, 2, { adults: 1 })],
  },
  closed: ['119', '407', '606'],
}

export const germanStory: Story = {
  guests: {
    108: [stay(-2, 0, { etd: 8 * 60 }), stay(0, 3, { eta: 18 * 60, babies: 1 })],
    203: [stay(-2, 1, { adults: 1 })],
    210: [stay(-4, 2)],
    305: [stay(-2, 1), stay(1, 5, { eta: 14 * 60, adults: 1 })],
    309: [stay(-1, 3, { children: 1 })],
    402: [stay(-1, 1, { etd: 6 * 60, adults: 1 })],
  },
  closed: ['119', '417'],
}
