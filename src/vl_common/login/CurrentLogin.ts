import { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleISAR } from '../../chatcore/circle/CircleISAR.ts';
import type { DBISAR } from '../../chatcore/common/database/DBISAR.ts';
import { put, remove } from '../../chatcore/common/database/recordType.ts';
import type { Signer } from '../../nostr/Signer.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { AccountHelper } from './account/AccountHelper.ts';
import type { AccountModel } from './account/AccountModel.ts';
import { LoginFailure, LoginFailureType } from './LoginFailure.ts';
import type { LoginState } from './LoginState.ts';

/** Who is signed in. Changes are stored before observers are told of them. */
export class CurrentLogin {
  readonly state = new ValueNotifier<LoginState>({});
  private database: DBISAR | undefined;

  /** Throws LoginFailure when nobody is signed in. */
  get account(): AccountModel {
    return ofSomebody(this.state.value.account);
  }

  /** `database` is the account's own, which `end` closes. */
  begin(account: AccountModel, signer: Signer, database: DBISAR): void {
    this.database = database;
    this.state.value = { account, signer };
  }

  async end(): Promise<void> {
    const { database } = this;
    this.database = undefined;
    this.state.value = {};
    await database?.closeDatabase();
  }

  publish(changes: Partial<LoginState>): void {
    this.state.value = { ...this.state.value, ...changes };
  }

  async updateAccount(changes: Partial<Omit<AccountModel, 'circles'>>): Promise<void> {
    const account = { ...this.account, ...changes };
    await AccountHelper.save(ofSomebody(this.database), account);
    this.publish({ account });
  }

  /** Stores a new circle, or one that has changed. */
  async saveCircle(circle: Circle): Promise<void> {
    await ofSomebody(this.database).write(put(CircleISAR, Circle.toISAR(circle)));
    this.publishCircle(circle);
  }

  publishCircle(circle: Circle): void {
    const { circles } = this.account;
    const place = circles.findIndex(({ id }) => id === circle.id);
    this.publishCircles(place < 0 ? [...circles, circle] : circles.with(place, circle));
  }

  async removeCircle(circleId: string): Promise<void> {
    const isThis = 'WHERE circleId = ?';
    await ofSomebody(this.database).write(remove(CircleISAR, isThis, [circleId]));
    this.publishCircles(this.account.circles.filter(({ id }) => id !== circleId));
  }

  private publishCircles(circles: Circle[]): void {
    const { circle } = this.state.value;
    const current = circles.find(({ id }) => id === circle?.id);
    this.publish({ account: { ...this.account, circles }, circle: current });
  }
}

function ofSomebody<Value>(value: Value | undefined): Value {
  if (value !== undefined) return value;
  throw new LoginFailure(LoginFailureType.errorEnvironment, 'No account logged in');
}
