import { Building2, House, Laptop, MapPin, type LucideIcon } from "lucide-react";
import { useId } from "react";
import type { WorkSettings } from "../../../../core/model/organizer";
import { CheckField, TextField } from "../../../editors/dialogs/form-fields";
import type { WorkSettingsPart } from "./work-settings-form";

const longestName = 120;

const workLocationKinds: [string, LucideIcon][] = [
  ["Office", Building2],
  ["Home", House],
  ["Remote", Laptop],
  ["Custom", MapPin],
];

type WorkLocationProps = WorkSettingsPart & {
  others: NonNullable<WorkSettings["serverLocations"]>;
};

export function WorkLocation({ form, others, onChange }: WorkLocationProps) {
  const { location, isOwnLocation, shareLocation } = form;
  const group = useId();
  return (
    <fieldset className="work-location">
      <legend>Work location</legend>
      {location && (
        <button
          type="button"
          className="quiet"
          onClick={() => onChange({ location: "", isOwnLocation: false })}
        >
          Clear location
        </button>
      )}
      <div className="location-tiles">
        {workLocationKinds.map(([name, Icon]) => {
          const isOwn = name === "Custom";
          return (
            <label key={name} className="card">
              <input
                type="radio"
                name={group}
                checked={isOwn ? isOwnLocation : !isOwnLocation && location === name}
                onChange={() => onChange({ location: isOwn ? "" : name, isOwnLocation: isOwn })}
              />
              <Icon size={20} aria-hidden="true" />
              {name}
            </label>
          );
        })}
      </div>
      {isOwnLocation && (
        <TextField
          caption="Location name"
          placeholder="Enter a location"
          maxLength={longestName}
          value={location}
          onChange={(location) => onChange({ location })}
        />
      )}
      <CheckField
        caption="Share my location with other users on this server"
        value={shareLocation}
        onChange={(shareLocation) => onChange({ shareLocation })}
      />
      <details>
        <summary>Other users’ work locations</summary>
        {others.length === 0 ? (
          <p>No one else on this server has shared a location.</p>
        ) : (
          <dl>
            {others.map(({ name, location }, at) => (
              <div key={at}>
                <dt>{name}</dt>
                <dd>{location}</dd>
              </div>
            ))}
          </dl>
        )}
      </details>
    </fieldset>
  );
}
