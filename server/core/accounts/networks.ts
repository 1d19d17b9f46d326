import { BlockList, isIP } from 'node:net'

const typeOf = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4')

/** Whether an IP address is in a list of addresses and ranges ("10.1.0.0/16"). An empty list allows all. */
export function isInNetworks(networks: string[], address: string): boolean {
  if (!networks.length) return true
  const allowed = new BlockList()
  for (const network of networks) {
    const [start = '', bits] = network.split('/')
    if (bits) allowed.addSubnet(start, Number(bits), typeOf(start))
    else allowed.addAddress(start, typeOf(start))
  }
  return allowed.check(address, typeOf(address))
}
