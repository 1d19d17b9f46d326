/*
 * Supplies sample calendars for three houses and the appointments in them as plain data, with one
 * small helper for weekly series. An appointment points to its calendar by `house` and `calendar`
 * together, the latter repeating the `name` of an entry in `calendars`. Times are relative, so
 * nothing here holds a fixed date: `days` counts from today, and `hoursAgo` counts back from now.
 * People are given by first name and groups by their duty, and comments have the same shape as in
 * the other demo entries.
 */
import type { RepeatRule } from '../../../api/time/repeats.ts'
import type { DemoComment } from './comments.ts'
import type { DepartmentKey } from '../../core/org/departmentRights.ts'

/**
 * Seeing and adding are separate rights: `for` limits who sees the calendar, while `editors`
 * limits who adds to it only together with `isClosed`. "Maintenance visits" is not closed, so
 * Karim can be the author of the lift inspection there although Huw is the only editor.
 */
export interface DemoCalendar {
  /** The hotel that the calendar belongs to: 0 is the English hotel, 1 the German one, 2 the head office. */
  house: number
  /**
   * Appointments repeat this name word for word in `calendar`. Both are plain strings, so the type
   * checker does not notice when a calendar is renamed in one place only. A name must be unique
   * within its house.
   */
  name: string
  /**
   * Tells the calendars of one house apart, so no color occurs twice within a house. Across houses
   * they repeat: #1f5fa8 belongs to "Events", "Veranstaltungen" and "Supplier visits". A color
   * therefore cannot serve as a key.
   */
  color: string
  /** The groups that see the calendar, by their duty. By default, everybody sees it. */
  for?: DepartmentKey[]
  /** First names of the editors. If the calendar is closed, only they can add appointments. */
  editors: string
  /**
   * If this is set, the authors of the calendar's appointments have to be among its `editors`.
   * "Weddings and functions" is closed, and its two appointments are by Henrik and Camille, who
   * are both listed.
   */
  isClosed?: boolean
}

/**
 * Spaces separate the names in `editors`: "Henrik Camille" means two people, while the hyphen
 * keeps "Maximiliane-Charlotte" one. `for` takes duty keys and not the department names of a
 * house, so the German "Wartung" uses the same "technics" as the English "Maintenance visits".
 */
export const calendars: DemoCalendar[] = [
  { house: 0, name: 'Events', color: '#1f5fa8', editors: 'Henrik Camille' },
  { house: 0, name: 'Weddings and functions', color: '#8f2d56', editors: 'Henrik Camille', isClosed: true },
  { house: 0, name: 'Team meetings', color: '#0b6b62', editors: 'Amara' },
  { house: 0, name: 'Training', color: '#8a4b08', editors: 'Amara' },
  { house: 0, name: 'Maintenance visits', color: '#5a6675', for: ['technics', 'frontOffice', 'rooms'], editors: 'Huw' },
  { house: 0, name: 'Management', color: '#4b3f8f', for: ['management'], editors: 'Tomás' },
  { house: 1, name: 'Veranstaltungen', color: '#1f5fa8', editors: 'Cem Sophie' },
  { house: 1, name: 'Besprechungen', color: '#7a2e3a', editors: 'Maximiliane-Charlotte' },
  { house: 1, name: 'Schulungen', color: '#8a4b08', editors: 'Halina' },
  { house: 1, name: 'Wartung', color: '#5a6675', for: ['technics', 'frontOffice'], editors: 'Jürgen' },
  { house: 2, name: 'Company', color: '#24476b', editors: 'Ingrid' },
  { house: 2, name: 'Closing dates', color: '#8a4b08', for: ['management'], editors: 'Margaret' },
  { house: 2, name: 'Recruiting', color: '#8f2d56', editors: 'Robin' },
  { house: 2, name: 'Supplier visits', color: '#1f5fa8', editors: 'Ifeoma' },
]

/**
 * `days` and `hours` work together. [4, 5] without hours covers two whole days; [0] with [18.5,
 * 22.5] is today from 18:30 to 22:30. A negative day lies in the past, so [-2] is the day before
 * yesterday. The appointments here that last several days have no hours.
 */
export interface DemoAppointment {
  /**
   * Has to be the house of the calendar named below. It does not follow from the author: Tomás
   * writes appointments for house 0 and for house 1.
   */
  house: number
  /** By default, the author's own calendar. */
  calendar?: string
  title: string
  /**
   * HTML that brings its own paragraph tags, unlike the title, which is plain text.
   */
  text?: string
  by: string
  /** First names of people, and groups by their duty; "all" for everybody. */
  to?: (string | DepartmentKey | 'all')[]
  /** First and last day, counted from today. */
  days: [from: number, to?: number]
  /** Start and end as hours in local time. Without them, the appointment takes all day. */
  hours?: [from: number, to: number]
  /** Makes the appointment a series that began four weeks earlier. */
  repeat?: Partial<RepeatRule>
  place?: string
  /**
   * Age of the appointment itself, independent of when it takes place. Comments count from here:
   * with 70 hours and a comment 20 hours later, the comment is 50 hours old. Keep `hoursLater`
   * below this value, because `fillComments` makes no comment younger than 0.02 hours. The entries
   * that have replies or comments all set it.
   */
  hoursAgo?: number
  /** First names of the users who gave each reply. */
  accepted?: string
  /**
   * As in the other two reply fields, spaces separate the names, and nobody may stand in more than
   * one of the three. Whoever is in `to` but in none of them has not replied yet, like Karim for
   * "Heads of department". `to` can consist of groups alone, but replies always name people.
   */
  maybe?: string
  denied?: string
  comments?: DemoComment[]
  /**
   * A list instead of one string with spaces, because file names contain spaces and commas
   * themselves: "Breakfast, where things stand.pdf" is a single file.
   */
  files?: string[]
}

/**
 * Collects its arguments into `dayOfWeek`: weekly(1, 2, 3, 4, 5) gives { type: 'weekly',
 * dayOfWeek: [1, 2, 3, 4, 5] }. Without arguments the list is empty, not missing. That form serves
 * series that name no weekday, such as "Language class", since the weekday of their `days` depends
 * on what today is.
 */
const weekly = (...dayOfWeek: number[]): Partial<RepeatRule> => ({ type: 'weekly', dayOfWeek })

/**
 * Sorted by house, not by time. Texts are not derived from the fields, so both have to be changed
 * together: "Fifteen minutes" in the morning briefing matches [9, 9.25], a quarter of an hour from
 * 9:00. Entries without `calendar`, such as "Dentist", are private ones of their author, and
 * entries without `to` name no recipients.
 */
export const appointments: DemoAppointment[] = [
  {
    house: 0,
    calendar: 'Team meetings',
    title: 'Morning briefing',
    text: '<p>Arrivals, departures, who is away. Fifteen minutes, standing.</p>',
    by: 'Amara',
    to: ['frontOffice', 'rooms', 'Marco', 'Camille', 'Huw', 'Tomás'],
    days: [0],
    hours: [9, 9.25],
    repeat: weekly(1, 2, 3, 4, 5),
    place: 'Lobby',
  },
  {
    house: 0,
    calendar: 'Team meetings',
    title: 'Heads of department',
    text: '<p>Please bring your figures of last week.</p><ul><li>Occupancy and rates</li><li>Rosters</li><li>What guests say</li></ul>',
    by: 'Tomás',
    to: ['Amara', 'Henrik', 'Maya', 'Rosa', 'Marco', 'Camille', 'Karim'],
    days: [1],
    hours: [14, 15.5],
    repeat: weekly(),
    place: 'Room Pier',
    hoursAgo: 70,
    accepted: 'Amara Maya Marco',
    maybe: 'Camille',
    denied: 'Henrik',
    comments: [
      { by: 'Camille', hoursLater: 20, text: '<p>I have a tasting until two and may be a little late.</p>' },
      { by: 'Tomás', hoursLater: 22, text: '<p>We begin with the kitchen then. @Marco, is that fine?</p>' },
      { by: 'Marco', hoursLater: 23, text: '<p>Yes.</p>', reactions: { like: 'Camille Tomás' } },
    ],
  },
  {
    house: 0,
    calendar: 'Team meetings',
    title: 'Housekeeping: linen count',
    by: 'Rosa',
    to: ['rooms'],
    days: [3],
    hours: [13, 14],
    place: 'Laundry',
    hoursAgo: 40,
    accepted: 'Katarzyna Lan Rosa',
    maybe: 'Milica',
    denied: 'Fatou',
  },
  {
    house: 0,
    calendar: 'Weddings and functions',
    title: 'Wedding Hughes and Morton',
    text: '<p>84 guests. Ceremony on the terrace at two, in the lobby when it rains.</p><p>The couple stays in 601.</p>',
    by: 'Henrik',
    to: ['Camille', 'Mateo', 'Marco', 'Joy', 'Maya', 'Hazel'],
    days: [4, 5],
    place: 'Terrace',
    hoursAgo: 240,
    accepted: 'Camille Marco Joy Hazel',
    maybe: 'Mateo',
    files: ['Breakfast, where things stand.pdf'],
    comments: [
      {
        by: 'Hazel',
        hoursLater: 30,
        text: '<p>Flowers come on the first day at eight. I need the lift for an hour.</p>',
      },
      { by: 'Joy', hoursLater: 52, text: '<p>The cake has three tiers, lemon and almond. No nuts on table 4.</p>' },
    ],
  },
  {
    house: 0,
    calendar: 'Weddings and functions',
    title: 'Rotary Club dinner',
    by: 'Camille',
    to: ['Mateo', 'Aisling', 'Emre'],
    days: [0],
    hours: [18.5, 22.5],
    place: 'Restaurant',
    hoursAgo: 100,
    accepted: 'Mateo Aisling',
    denied: 'Emre',
  },
  {
    house: 0,
    calendar: 'Events',
    title: 'Conference of the harbour pilots',
    text: '<p>45 people, all three rooms. Coffee at half past ten and at three.</p>',
    by: 'Henrik',
    to: ['food', 'frontOffice'],
    days: [7, 9],
    place: 'Conference',
    hoursAgo: 300,
    accepted: 'Marco Maya Yuki',
    maybe: 'Diego',
  },
  { house: 0, calendar: 'Events', title: 'Jazz in the bar', by: 'Camille', days: [2], hours: [20, 23], place: 'Bar' },
  { house: 0, calendar: 'Events', title: 'The new menu begins', by: 'Henrik', days: [16] },
  {
    house: 0,
    calendar: 'Training',
    title: 'Fire drill',
    text: '<p>Everybody who is in the house takes part. We meet in the car park.</p>',
    by: 'Amara',
    to: ['all'],
    days: [6],
    hours: [10, 11],
    place: 'Car park',
    hoursAgo: 120,
    accepted: 'Maya Rosa Karim Yuki Marco Huw',
    maybe: 'Samuel',
    denied: 'Edith Aisling',
    files: ['Fire drill.pdf'],
  },
  {
    house: 0,
    calendar: 'Training',
    title: 'First aid, refresher',
    by: 'Amara',
    to: ['Maya', 'Rosa', 'Karim', 'Oskar', 'Emre'],
    days: [12, 13],
    place: 'Staff rooms',
    hoursAgo: 60,
    accepted: 'Karim Oskar',
  },
  {
    house: 0,
    calendar: 'Maintenance visits',
    title: 'Lift inspection',
    text: '<p>Both lifts stand still in turn, an hour each. Please tell guests on the upper floors.</p>',
    by: 'Karim',
    to: ['Piotr', 'Nikos', 'Maya'],
    days: [1],
    hours: [9.5, 12],
    place: 'Lifts',
    hoursAgo: 90,
    accepted: 'Piotr Maya',
    comments: [{ by: 'Piotr', hoursLater: 12, text: '<p>I bring the new door sensor along.</p>' }],
  },
  {
    house: 0,
    calendar: 'Maintenance visits',
    title: 'Chimney sweep',
    by: 'Huw',
    days: [-2],
    hours: [8, 9],
    place: 'Boiler room',
  },
  {
    house: 0,
    calendar: 'Maintenance visits',
    title: 'Pool water, monthly analysis',
    by: 'Karim',
    to: ['Nikos'],
    days: [5],
    hours: [7, 8],
    repeat: { type: 'monthly' },
    place: 'Pool',
  },
  {
    house: 0,
    calendar: 'Management',
    title: 'Budget for next year',
    by: 'Tomás',
    to: ['management'],
    days: [3],
    hours: [10, 12],
    place: 'Room Harbour',
    hoursAgo: 50,
    accepted: 'Amara Grace',
  },
  { house: 0, title: 'Dentist', by: 'Maya', days: [2], hours: [16, 17] },
  { house: 0, title: 'On holiday', by: 'Grace', days: [20, 27] },
  { house: 0, title: 'Language class', by: 'Rosa', days: [1], hours: [17, 18.5], repeat: weekly() },
  { house: 0, title: 'Order filters', by: 'Karim', days: [0], hours: [15, 15.5] },

  {
    house: 1,
    calendar: 'Besprechungen',
    title: 'Morgenrunde',
    by: 'Maximiliane-Charlotte',
    to: ['frontOffice', 'rooms', 'Bartholomäus', 'Jürgen'],
    days: [0],
    hours: [8.5, 8.75],
    repeat: weekly(1, 2, 3, 4, 5),
    place: 'Lobby',
  },
  {
    house: 1,
    calendar: 'Besprechungen',
    title: 'Abteilungsleitung',
    by: 'Tomás',
    to: ['Maximiliane-Charlotte', 'Cem', 'Lena', 'Halina', 'Bartholomäus', 'Sophie'],
    days: [2],
    hours: [10, 11.5],
    repeat: weekly(),
    place: 'Tagungsraum Linde',
    hoursAgo: 60,
    accepted: 'Halina Sophie',
    maybe: 'Cem',
  },
  {
    house: 1,
    calendar: 'Veranstaltungen',
    title: 'Hochzeit Reuter und Lindner',
    text: '<p>62 Gäste, Trauung im Garten um 14 Uhr.</p>',
    by: 'Cem',
    to: ['Sophie', 'Bartholomäus', 'Lena'],
    days: [3, 4],
    place: 'Garten',
    hoursAgo: 200,
    accepted: 'Sophie',
    denied: 'Lena',
    comments: [{ by: 'Sophie', hoursLater: 10, text: '<p>Bei Regen decken wir im Wintergarten ein.</p>' }],
  },
  { house: 1, calendar: 'Veranstaltungen', title: 'Weinabend', by: 'Sophie', days: [6], hours: [19, 22] },
  {
    house: 1,
    calendar: 'Schulungen',
    title: 'Hygieneschulung',
    by: 'Halina',
    to: ['food', 'rooms'],
    days: [8],
    hours: [14, 16],
    place: 'Tagungsraum Ahorn',
    hoursAgo: 30,
    accepted: 'Rania Luca',
    maybe: 'Olena',
  },
  {
    house: 1,
    calendar: 'Wartung',
    title: 'Heizung, jährliche Wartung',
    by: 'Jürgen',
    to: ['Fiete'],
    days: [1],
    place: 'Heizungsraum',
  },

  {
    house: 2,
    calendar: 'Company',
    title: 'All hands',
    text: '<p>What we have planned for the next season, and your questions.</p>',
    by: 'Ingrid',
    to: ['all'],
    days: [5],
    hours: [15, 16],
    hoursAgo: 150,
    accepted: 'Margaret Robin Nadia',
    maybe: 'Anders',
    denied: 'Stefan',
  },
  {
    house: 2,
    calendar: 'Closing dates',
    title: 'Month closed',
    by: 'Margaret',
    days: [9],
    repeat: { type: 'monthly' },
  },
  {
    house: 2,
    calendar: 'Recruiting',
    title: 'Interviews: night porter',
    by: 'Robin',
    to: ['Nadia', 'Tomás'],
    days: [2],
    hours: [9, 12.5],
    hoursAgo: 45,
    accepted: 'Nadia',
  },
  {
    house: 2,
    calendar: 'Supplier visits',
    title: 'Linen samples',
    by: 'Ifeoma',
    to: ['Stefan', 'Rosa'],
    days: [4],
    hours: [11, 12],
  },
]
