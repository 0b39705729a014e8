import { isIP } from "node:net";
import type { NetworkInterfaceInfo } from "node:os";
import { expect, test } from "vitest";
import { publicMailAddress } from "./public-address";

test.each([
  // The first and last of what is closed, and their neighbours
  ["9.255.255.255", "11.0.0.0", "10.0.0.0", "10.255.255.255"],
  ["100.63.255.255", "100.128.0.0", "100.64.0.0", "100.127.255.255"],
  ["126.255.255.255", "128.0.0.0", "127.0.0.1", "0.0.0.0"],
  ["169.253.255.255", "169.255.0.0", "169.254.169.254", "255.255.255.255"],
  ["172.15.255.255", "172.32.0.0", "172.16.0.0", "172.31.255.255"],
  ["192.167.255.255", "192.169.0.0", "192.168.0.1", "192.0.0.8"],
  ["198.17.255.255", "198.20.0.0", "198.18.0.0", "198.19.255.255"],
  ["223.255.255.255", "8.8.8.8", "224.0.0.1", "240.0.0.1"],
  // IPv4 addresses behind IPv6 in their many forms
  ["2606:4700::6810:85e5", "2001:4860:4860::8888", "::ffff:8.8.8.8", "::ffff:0:8.8.8.8"],
  ["2001:200::1", "2003::1", "2002:7f00:1::", "2001::1"],
  ["2000::", "3fff:ffff::", "64:ff9b::7f00:1", "64:ff9b:1::7f00:1"],
  ["2a00::1", "2400::1", "fec0::1", "fe80::1%eth0"],
  ["2c0f::1", "2804::1", "::1", "fd00::1"],
  ["1.1.1.1", "9.9.9.9", "localhost", ""],
])("%s and %s are public, %s and %s are not", (...addresses) => {
  expect(addresses.map((address) => publicMailAddress(address))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test.each([
  ["2a00:1:2:3::17/64", "2a00:1:2:3:ffff::1", "2a00:1:2:4::1"],
  ["2a00:1:2:3::17/128", "2a00:1:2:3::1", "2a00:1:2:2:ffff::1"], // given by a router
  ["8.8.8.20/28", "8.8.8.30", "8.8.8.32"],
])("in the network of %s, %s is a neighbour, and %s is not", (cidr, neighbour, other) => {
  const address = cidr.split("/")[0]!;
  const family = isIP(address) === 4 ? "IPv4" : "IPv6";
  const own = { address, cidr, family, netmask: "", mac: "", internal: false, scopeid: 0 };
  const interfaces = { lan: [own as NetworkInterfaceInfo] };
  const isPublic = [neighbour, other].map((each) => publicMailAddress(each, interfaces));
  expect(isPublic).toEqual([false, true]);
});
