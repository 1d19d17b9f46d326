/*
 * Describes the templates of the demo hotels as data, and the shape they must have. A template has
 * two halves: `options` says how and when entries made from it fall due and repeat, and `content`
 * says what they contain. A helper builds the options of the repeating templates, while the others
 * write theirs out. The content reuses the type of the demo tasks, without the parts that the
 * template decides itself.
 */
import type { TemplateOptions } from '../../../api/entries/templates.ts'
import type { TemplateKind } from '../../../api/org/trees.ts'
import type { DemoTask } from './demoTask.ts'

/**
 * The `type` stands here and is left out of `content`, as are `due` and `repeat`, so the compiler
 * refuses a literal that states them in both places.
 */
export interface DemoTemplate {
  /**
   * `Extract` keeps only those of the three names that `TemplateKind` also has. If one were
   * renamed there, it would vanish from this type, and the literals below that use it would stop
   * compiling.
   */
  type: Extract<TemplateKind, 'task' | 'walk' | 'inspection'>
  description?: string
  /** Name of the template's category. */
  category?: string
  /**
   * Times of day are minutes: `10 * 60` is 600 for ten o'clock. Whole days are counted separately
   * in `daysUntilDeadline`, where 0 is a value of its own and not the same as leaving it out.
   */
  options: TemplateOptions
  /**
   * Either `true` or absent, never `false`. The draft in the list sets it here and inside
   * `options` as well, so change both together.
   */
  isDraft?: true
  /** The content of entries that are created from this template. */
  content: Omit<DemoTask, 'due' | 'repeat' | 'type'>
}

/**
 * Builds the options of a template that repeats at a rate of 1. The hour may be a fraction: 6.5
 * becomes 390 minutes, which is half past six, and 23 becomes 1380. `more` is spread last, so it
 * can add options or replace the ones set here. The monthly fire door template uses it to add
 * `monthType` and `dayInMonth` to a time of 600 minutes.
 */
const every = (repeatType: string, hour: number, more: TemplateOptions = {}): TemplateOptions => ({
  timeUntilDeadline: hour * 60,
  repeatType,
  rate: 1,
  hasRepeats: true,
  prioritizeRepeatOptions: true,
  ...more,
})

/**
 * Four of the templates repeat and use `every`; the wedding, the coach group and the draft do not,
 * so they have no `repeatType`. There are two categories with different roles: the outer one sorts
 * the template, the one in `content` belongs to the entries created from it, such as `Daily`
 * outside and `Safety` inside for the pool. `to` and `checklist` hold keys and not titles, so they
 * stay the same in the German template.
 */
export const templates: DemoTemplate[] = [
  {
    type: 'task',
    description: 'Every morning before the first guest',
    category: 'Daily',
    options: every('daily', 6.5),
    content: {
      house: 0,
      title: 'Open the pool',
      by: 'Tomás',
      to: ['technics'],
      hoursAgo: 900,
      place: 'Pool',
      category: 'Safety',
      checklist: 'pool',
    },
  },
  {
    type: 'task',
    description: 'From the offer to the last coach',
    category: 'Events',
    options: { timeUntilDeadline: 10 * 60, daysUntilDeadline: 14 },
    content: {
      house: 0,
      title: 'Prepare a wedding',
      by: 'Tomás',
      to: ['frontOffice', 'food'],
      hoursAgo: 700,
      category: 'Weddings',
      finishType: 'coop',
      text: '<p>Names of the couple, number of guests, who pays what. The florist needs two weeks.</p>',
    },
  },
  {
    type: 'task',
    category: 'Daily',
    options: { timeUntilDeadline: 15 * 60, daysUntilDeadline: 0 },
    content: {
      house: 0,
      title: 'Coach group arrives',
      by: 'Maya',
      to: ['frontOffice'],
      hoursAgo: 400,
      place: 'Lobby',
      category: 'Groups',
      checklist: 'arrival',
    },
  },
  {
    type: 'inspection',
    description: 'Each one opened and closed by hand',
    category: 'Fire safety',
    options: every('monthly', 10, { monthType: 'monthlyFix', dayInMonth: 1 }),
    content: {
      house: 0,
      title: 'Inspect the fire doors',
      by: 'Karim',
      to: ['technics'],
      hoursAgo: 600,
      category: 'Safety',
      checklist: 'fireDoors',
    },
  },
  {
    type: 'walk',
    category: 'Night round',
    options: every('daily', 23),
    content: {
      house: 0,
      title: 'Night round',
      by: 'Tomás',
      to: ['frontOffice'],
      hoursAgo: 500,
      category: 'Safety',
      checklist: 'night',
    },
  },
  {
    type: 'task',
    category: 'Täglich',
    options: every('daily', 6),
    content: {
      house: 1,
      title: 'Frühstück vorbereiten',
      by: 'Tomás',
      to: ['food'],
      hoursAgo: 500,
      checklist: 'fruehstueck',
    },
  },
  {
    type: 'task',
    isDraft: true,
    options: { isDraft: true, isPeriodicSave: true },
    content: {
      house: 0,
      title: 'Summer party for the staff',
      by: 'Tomás',
      to: ['food'],
      hoursAgo: 20,
      text: '<p>On the terrace, if the weather holds. Ask the kitchen for</p>',
    },
  },
]
