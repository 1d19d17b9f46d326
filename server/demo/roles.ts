import type { DepartmentKey } from '../core/org/departmentRights.ts'
import type { Colleague } from './people.ts'

/** A user with a login for the demo. */
export interface Role extends Omit<Colleague, 'department' | 'awayFor'> {
  login: string
  duty: DepartmentKey
  /** The indexes of the hotels where the user is a member, `end` excluded. The first one is the home hotel. */
  houses: [from: number, end: number]
  isAdmin?: boolean
  isExternal?: boolean
  signsOn?: boolean
  /** Whether the user has never signed in, so that the first login goes through the setup. */
  isNew?: boolean
  /** Whether the user hasn't accepted the latest privacy policy yet. */
  wasAway?: boolean
}

export const roles: Role[] = [
  {
    login: 'admin',
    name: 'Grace Adeyemi',
    gender: 'female',
    look: 'deep black waves spectacles',
    position: 'Administrator',
    duty: 'management',
    houses: [0, Infinity],
    isAdmin: true,
  },
  {
    login: 'manager',
    name: 'Tomás Ferreira',
    gender: 'male',
    look: 'olive grey side stubble',
    position: 'General manager',
    duty: 'management',
    houses: [0, 3],
  },
  {
    login: 'reception',
    name: 'Maya Lindholm',
    gender: 'female',
    look: 'fair chestnut bob',
    position: 'Receptionist',
    duty: 'frontOffice',
    houses: [0, 1],
  },
  {
    login: 'housekeeping',
    name: 'Rosa Delgado',
    gender: 'female',
    look: 'tan black bun earrings',
    position: 'Floor supervisor',
    duty: 'rooms',
    houses: [0, 1],
  },
  {
    login: 'technician',
    name: 'Karim Haddad',
    gender: 'male',
    look: 'tan black curls moustache',
    position: 'Technician',
    duty: 'technics',
    houses: [0, 1],
  },
  {
    login: 'external',
    name: 'Piotr Zieliński',
    gender: 'male',
    look: 'pale blond cropped glasses',
    position: 'Lift engineer',
    duty: 'outside',
    houses: [0, 1],
    isExternal: true,
  },
  {
    login: 'headoffice',
    name: 'Ingrid Solheim',
    gender: 'female',
    look: 'pale grey bob earrings',
    position: 'Area manager',
    duty: 'management',
    houses: [2, 3],
    signsOn: true,
  },
  {
    login: 'newcomer',
    name: 'Leo Marchetti',
    gender: 'male',
    look: '',
    position: 'Receptionist',
    duty: 'frontOffice',
    houses: [0, 2],
    isNew: true,
  },
  {
    login: 'returner',
    name: 'Jonas Wegener',
    gender: 'male',
    look: 'pale brown side beard',
    position: 'Night porter',
    duty: 'frontOffice',
    houses: [1, 2],
    wasAway: true,
  },
]
