import { BlockList, isIP } from 'node:net'

const typeOf = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4')

/** Whether an address belongs to one of these addresses and ranges ("10.1.0.0/16"). None at all stands for everywhere. */
export function isInside(networks: string[], address: string): boolean {
  if (!networks.length) return true
  const inside = new BlockList()
  for (const network of networks) {
    const [start = '', bits] = network.split('/')
    if (bits) inside.addSubnet(start, Number(bits), typeOf(start))
    else inside.addAddress(start, typeOf(start))
  }
  return inside.check(address, typeOf(address))
}
