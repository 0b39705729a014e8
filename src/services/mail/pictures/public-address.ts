// Which addresses belong to the public internet. Strangers choose the hosts of pictures, and
// must not get this computer to ask others in its network.

import { BlockList, isIP } from "node:net";
import { networkInterfaces } from "node:os";
import type { NetworkInterfaces } from "../../../workspace/connection/network-route";

/** All that serves a purpose of its own. Everything else in IPv4 is public. */
const specialIpv4 = blockList("ipv4", [
  ["0.0.0.0", 8], // this network
  ["10.0.0.0", 8],
  ["100.64.0.0", 10], // of carriers, behind which whole towns sit
  ["127.0.0.0", 8],
  ["169.254.0.0", 16], // link-local, where clouds tell their secrets
  ["172.16.0.0", 12],
  ["192.0.0.0", 24],
  ["192.0.2.0", 24], // for examples, as two more below
  ["192.31.196.0", 24],
  ["192.52.193.0", 24],
  ["192.88.99.0", 24], // relays to IPv6
  ["192.168.0.0", 16],
  ["192.175.48.0", 24],
  ["198.18.0.0", 15], // for measurements
  ["198.51.100.0", 24],
  ["203.0.113.0", 24],
  ["224.0.0.0", 4], // multicast
  ["240.0.0.0", 4], // reserved, and broadcast
]);

/** The one part of IPv6 that is handed out to the public, so far. */
const publicIpv6 = blockList("ipv6", [["2000::", 3]]);
const specialIpv6 = blockList("ipv6", [
  ["2001::", 23], // protocols, some of which lead on to IPv4 addresses
  ["2002::", 16], // leads on to any IPv4 address
]);

/** The length of every IPv6 network. Where each computer is given its address, it is told none. */
const ipv6Network = 64;

export function publicMailAddress(
  address: string,
  interfaces: NetworkInterfaces = networkInterfaces(),
): boolean {
  switch (isIP(address)) {
    case 4:
      return !specialIpv4.check(address, "ipv4") && !isNeighbour(address, interfaces);
    case 6:
      return (
        publicIpv6.check(address, "ipv6") &&
        !specialIpv6.check(address, "ipv6") &&
        !isNeighbour(address, interfaces)
      );
    default:
      return false;
  }
}

/** At home, every device may have an address that is good for the whole internet. */
function isNeighbour(address: string, interfaces: NetworkInterfaces): boolean {
  const family = isIP(address) === 4 ? "ipv4" : "ipv6";
  const own = Object.values(interfaces).flatMap((each) => each ?? []);
  return own.some(({ address: ownAddress, cidr, family: ownFamily }) => {
    if (!cidr || ownFamily.toLowerCase() !== family) return false;
    const length = Number(cidr.split("/")[1]);
    const shared = family === "ipv6" ? Math.min(length, ipv6Network) : length;
    return blockList(family, [[ownAddress, shared]]).check(address, family);
  });
}

function blockList(family: "ipv4" | "ipv6", ranges: [start: string, length: number][]): BlockList {
  const list = new BlockList();
  for (const [start, length] of ranges) list.addSubnet(start, length, family);
  return list;
}
