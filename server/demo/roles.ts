/** Somebody who signs in with the demo password. */
interface Role {
  login: string
  name: string
  position: string
  department: string
  /** From which house on, and before which one, she belongs to them all. The first one is her home. */
  houses: [from: number, end: number]
  isAdmin?: boolean
  isExternal?: boolean
  signsOn?: boolean
}

export const roles: Role[] = [
  {
    login: 'admin',
    name: 'Hotel administrator',
    position: 'Administrator',
    department: 'Management',
    houses: [0, Infinity],
    isAdmin: true,
  },
  { login: 'manager', name: 'Hotel manager', position: 'General manager', department: 'Management', houses: [0, 3] },
  { login: 'reception', name: 'Front desk', position: 'Receptionist', department: 'Reception', houses: [0, 1] },
  {
    login: 'housekeeping',
    name: 'Floor supervisor',
    position: 'Floor supervisor',
    department: 'Housekeeping',
    houses: [0, 1],
  },
  {
    login: 'technician',
    name: 'Technical service',
    position: 'Technician',
    department: 'Technical service',
    houses: [0, 1],
  },
  {
    login: 'external',
    name: 'Lift engineer',
    position: 'Lift engineer',
    department: 'Technical service',
    houses: [0, 1],
    isExternal: true,
  },
  {
    login: 'headoffice',
    name: 'Area manager',
    position: 'Area manager',
    department: 'Finance',
    houses: [2, 3],
    signsOn: true,
  },
]
