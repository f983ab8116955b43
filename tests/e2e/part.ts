/**
 * Reaches an object of the running application, for what has no screen yet. It is found in the browser's heap by
 * the methods that it has, so the application needs no door for its tests.
 *
 *   const catalogue = await findPart(app, 'onPlayVod');
 *   await catalogue('onPlayVod', film);
 */

import type { App } from './app.ts';

type CallPart = (method: string, ...args: readonly unknown[]) => Promise<unknown>;

export async function findPart(app: App, ...methods: string[]): Promise<CallPart> {
  const devTools = await app.page.context().newCDPSession(app.page);
  const call = (objectId: string | undefined, functionDeclaration: string, args: readonly unknown[]) =>
    devTools.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration,
      arguments: args.map((value) => ({ value })),
      awaitPromise: true,
    });
  const { result: prototype } = await devTools.send('Runtime.evaluate', { expression: 'Object.prototype' });
  const { objects } = await devTools.send('Runtime.queryObjects', {
    prototypeObjectId: prototype.objectId ?? '',
  });
  const find = `function (...methods) {
    const isClass = (object) => object.constructor?.prototype === object;
    return this.find((object) => methods.every((name) => typeof object[name] === 'function') && !isClass(object));
  }`;
  const { result: part } = await call(objects.objectId, find, methods);
  if (!part.objectId) throw new Error(`Nothing in the application has ${methods.join(' and ')}`);

  return async (method, ...args) => {
    const run = 'async function (method, ...args) { return JSON.stringify(await this[method](...args)); }';
    const { result, exceptionDetails } = await call(part.objectId, run, [method, ...args]);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value === undefined ? undefined : JSON.parse(result.value);
  };
}
