import type { Duty } from './duties.ts'

/** Somebody who signs in with the demo password. */
interface Role {
  login: string
  name: string
  position: string
  duty: Duty
  /** From which house on, and before which one, she belongs to them all. The first one is her home. */
  houses: [from: number, end: number]
  isAdmin?: boolean
  isExternal?: boolean
  signsOn?: boolean
  /** Has never signed in, and so goes through the first steps. */
  isNew?: boolean
  /** Has been away while the privacy policy changed. */
  wasAway?: boolean
}

export const roles: Role[] = [
  {
    login: 'admin',
    name: 'Hotel administrator',
    position: 'Administrator',
    duty: 'management',
    houses: [0, Infinity],
    isAdmin: true,
  },
  { login: 'manager', name: 'Hotel manager', position: 'General manager', duty: 'management', houses: [0, 3] },
  { login: 'reception', name: 'Front desk', position: 'Receptionist', duty: 'frontOffice', houses: [0, 1] },
  {
    login: 'housekeeping',
    name: 'Floor supervisor',
    position: 'Floor supervisor',
    duty: 'rooms',
    houses: [0, 1],
  },
  {
    login: 'technician',
    name: 'Technical service',
    position: 'Technician',
    duty: 'technics',
    houses: [0, 1],
  },
  {
    login: 'external',
    name: 'Lift engineer',
    position: 'Lift engineer',
    duty: 'outside',
    houses: [0, 1],
    isExternal: true,
  },
  {
    login: 'headoffice',
    name: 'Area manager',
    position: 'Area manager',
    duty: 'management',
    houses: [2, 3],
    signsOn: true,
  },
  {
    login: 'newcomer',
    name: 'New receptionist',
    position: 'Receptionist',
    duty: 'frontOffice',
    houses: [0, 2],
    isNew: true,
  },
  {
    login: 'returner',
    name: 'Night porter',
    position: 'Night porter',
    duty: 'frontOffice',
    houses: [1, 2],
    wasAway: true,
  },
]
