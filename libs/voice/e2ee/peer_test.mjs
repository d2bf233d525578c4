// One member of a call's group on npm's ts-mls, for peer_test.cpp. It answers each line of words with one line.
// node peer_test.mjs NODE_MODULES
import { webcrypto } from "node:crypto";
import { register } from "node:module";
import { createInterface } from "node:readline";

globalThis.crypto ??= webcrypto; // Debian 12 has Node.js 18, which lacks the global

// ts-mls reads the extension external_senders as one sender, where RFC 9420 has a vector of them.
const hook = `export async function load(url, context, next) {
  const loaded = await next(url, context);
  if (!url.endsWith("/externalSender.js")) return loaded;
  const source = String(loaded.source).replace("export const decodeExternalSender", "const decodeOne");
  return { ...loaded, source: source + "\\nexport const decodeExternalSender = (b, at) => decodeOne(decodeVarLenData(b, at)[0], 0);" };
}`;
register(`data:text/javascript,${encodeURIComponent(hook)}`);

const from = (file) => import(`${process.argv[2]}/${file}`);
const mls = await from("ts-mls/dist/src/index.js");
const { encodeKeyPackage } = await from("ts-mls/dist/src/keyPackage.js");
const { encodeWelcome, decodeWelcome } = await from("ts-mls/dist/src/welcome.js");
const { p256 } = await from("@noble/curves/nist.js");

const SUITE = "MLS_128_DHKEMP256_AES128GCM_SHA256_P256";
const suite = await mls.getCiphersuiteImpl(mls.getCiphersuiteFromName(SUITE));
const bytes = (digits) => new Uint8Array(Buffer.from(digits, "hex"));
const hex = (array) => Buffer.from(array).toString("hex");

let own, state;
const commands = {
  async key_package(identity) {
    const signKey = p256.utils.randomSecretKey();
    own = await mls.generateKeyPackageWithKey(
      { credentialType: "basic", identity },
      { versions: ["mls10"], ciphersuites: [SUITE], extensions: [], proposals: [], credentials: ["basic"] },
      { notBefore: 0n, notAfter: 2n ** 64n - 1n },
      [],
      { signKey, publicKey: p256.getPublicKey(signKey, false) },
      suite,
    );
    return hex(encodeKeyPackage(own.publicPackage));
  },
  async join(welcome) {
    state = await mls.joinGroup(decodeWelcome(welcome, 0)[0], own.publicPackage, own.privatePackage, mls.emptyPskIndex, suite);
    return hex(state.keySchedule.epochAuthenticator);
  },
  async take(message) {
    const decoded = mls.decodeMlsMessage(message, 0)[0];
    state = (await mls.processPublicMessage(state, decoded.publicMessage, mls.emptyPskIndex, suite)).newState;
    return hex(state.keySchedule.epochAuthenticator);
  },
  async commit() {
    const made = await mls.createCommit({ state, cipherSuite: suite }, { wireAsPublicMessage: true, ratchetTreeExtension: true });
    state = made.newState;
    return hex(mls.encodeMlsMessage(made.commit)) + (made.welcome ? hex(encodeWelcome(made.welcome)) : "");
  },
  async base_secret(user) {
    return hex(await mls.mlsExporter(state.keySchedule.exporterSecret, "Discord Secure Frames v0", user.reverse(), 16, suite));
  },
};

for await (const line of createInterface({ input: process.stdin })) {
  const [name, argument] = line.split(" ");
  console.log(await commands[name](bytes(argument)));
}
