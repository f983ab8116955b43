/**
 * Remembers something about each record of a long list: on the record itself, in a private field that copies,
 * packing and comparisons don't see. A `WeakMap` would do the same, but for 100,000 channels the collector then
 * stops the page for over 100 ms at a time.
 */
export interface RecordMemo<Value> {
  get(record: object): Value | undefined;
  set(record: object, value: Value): void;
}

class SameObject {
  constructor(record: object) {
    // biome-ignore lint/correctness/noConstructorReturn: so a subclass puts its private field onto the record
    return record;
  }
}

export function createRecordMemo<Value>(): RecordMemo<Value> {
  return class Memo extends SameObject {
    #value: Value;

    private constructor(record: object, value: Value) {
      super(record);
      this.#value = value;
    }

    static get(record: object): Value | undefined {
      return #value in record ? record.#value : undefined;
    }

    static set(record: object, value: Value): void {
      if (#value in record) record.#value = value;
      else new Memo(record, value);
    }
  };
}
